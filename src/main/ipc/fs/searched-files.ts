/** What a search for lines looks at, on whatever disk, and what it tells of them. */
export const MAX_FILE_BYTES = 10 * 1024 * 1024
export const MAX_RESULTS = 100
const LONGEST_TEXT = 200

export const IGNORE_DIRS = new Set(
  (
    'node_modules .git .svn .hg .bzr dist build out .next .nuxt .output coverage .nyc_output .cache ' +
    '.parcel-cache vendor target bin obj .gradle __pycache__ .pytest_cache .mypy_cache .venv venv env'
  ).split(' '),
)

export const BINARY_EXTENSIONS = new Set(
  (
    '.png .jpg .jpeg .gif .bmp .webp .svg .ico .mp4 .avi .mov .mkv .mp3 .wav .flac .zip .tar .gz .rar .7z ' +
    '.exe .dll .so .dylib .pdf .doc .docx .xls .xlsx .ppt .pptx .woff .woff2 .ttf .eot .otf ' +
    '.db .sqlite .sqlite3'
  ).split(' '),
)

/** The cut may go through the middle of an emoji, and model servers refuse half a character. */
export const takeExcerpt = (line: string) => line.trim().slice(0, LONGEST_TEXT).toWellFormed()
