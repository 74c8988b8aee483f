/** A field that is left out stays as it is, and one that is null is taken from the record. */
export type RecordPatch<Item> = {
  [Field in Exclude<keyof Item, 'id'>]?: Item[Field] | null
}
