/** Files that hold words or other files and are no plain texts, by the ends of their names, in small letters. */

export const DOCUMENTS = '.pdf .doc .docx .xls .xlsx .ppt .pptx .odt .ods .odp'.split(' ')
export const ARCHIVES = '.zip .tar .gz .rar .7z'.split(' ')
