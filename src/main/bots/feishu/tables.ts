/** The calls for the platform's tables, which it names "Bitable". */
type CallForData = (
  name: string,
  path: string,
  options: {
    method?: 'POST'
    json?: object
    /**
     * A value may be undefined, so `getBitableRecords` can pass on a filter or page token that its
     * caller left out.
     */
    query?: Record<string, string | number | undefined>
  },
) => Promise<Record<string, unknown>>

/**
 * Ids are encoded before they enter a path, so that each stays one segment: "a/b" becomes "a%2Fb".
 */
const enc = encodeURIComponent
const inApp = (appToken: string) => `bitable/v1/apps/${enc(appToken)}/tables`
const records = (appToken: string, tableId: string) => `${inApp(appToken)}/${enc(tableId)}/records`

/**
 * Except for `listBitableApps`, each call hands back the promise of `callForData` as it is, so its
 * failures reach the caller.
 */
export const createTableCalls = (callForData: CallForData) => ({
  /** The platform lists Bitable apps among all other files. */
  async listBitableApps() {
    // The size counts files of every type, since the filter runs on the answer: 200 files with 3
    // Bitable apps among them give 3 items.
    const query = { page_size: 200 }
    const { files = [] } = (await callForData('listBitableApps', 'drive/v1/files', { query })) as {
      files?: { token?: string; name?: string; type?: string; url?: string }[]
    }
    const apps = files.filter(({ type }) => type === 'bitable')
    // `app_token` is what the other calls take as `appToken`.
    return { items: apps.map(({ token, name, url }) => ({ app_token: token, name, url })) }
  },
  listBitableTables: (appToken: string) =>
    callForData('listBitableTables', inApp(appToken), { query: { page_size: 100 } }),
  listBitableFields: (appToken: string, tableId: string) =>
    callForData('listBitableFields', `${inApp(appToken)}/${enc(tableId)}/fields`, {
      query: { page_size: 200 },
    }),
  // The last argument is required, but may be `{}`, which asks for 50 records.
  getBitableRecords: (
    appToken: string,
    tableId: string,
    { filter, size = 50, token }: { filter?: string | undefined; size?: number; token?: string | undefined },
  ) =>
    callForData('getBitableRecords', records(appToken, tableId), {
      query: { page_size: size, page_token: token, filter },
    }),
  createBitableRecords: (appToken: string, tableId: string, given: unknown[]) =>
    callForData('createBitableRecords', `${records(appToken, tableId)}/batch_create`, {
      method: 'POST',
      json: { records: given },
    }),
  updateBitableRecords: (appToken: string, tableId: string, given: unknown[]) =>
    callForData('updateBitableRecords', `${records(appToken, tableId)}/batch_update`, {
      method: 'POST',
      json: { records: given },
    }),
  // Takes bare ids, where creating and updating take whole records.
  deleteBitableRecords: (appToken: string, tableId: string, recordIds: string[]) =>
    callForData('deleteBitableRecords', `${records(appToken, tableId)}/batch_delete`, {
      method: 'POST',
      json: { record_ids: recordIds },
    }),
})
