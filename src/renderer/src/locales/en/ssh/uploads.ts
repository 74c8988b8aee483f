/**
 * Tells in English how an upload proceeds and what replacing would destroy: a file loses its
 * content, a folder just the files of the same names. The keys under `stage` are stage codes,
 * hence the spelling `remote_unzip`.
 */
export const uploads = {
  title: 'Uploads',
  description: 'Compression / upload / unzip progress',
  none: 'No uploads',
  failed: 'Upload failed',
  replaceTitle: 'Replace {{name}}?',
  replaceFile: 'A file of this name is already there. Its content will be lost.',
  replaceFolder: 'A folder of this name is already there. Files of the same names in it will be replaced.',
  replace: 'Replace',
  stage: {
    compress: 'Compressing folder...',
    upload: 'Uploading...',
    remote_unzip: 'Unzipping on remote...',
    cleanup: 'Cleaning up...',
    done: 'Upload complete',
    error: 'Upload failed',
    canceled: 'Canceled',
  },
}
