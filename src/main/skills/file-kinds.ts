/** What a file of a skill is, by its ending and its first bytes. */

/** Texts and data, of which only the commands are looked at. Whatever has another ending may be run. */
export const PROSE =
  /^\.(?:md|mdx|markdown|txt|rst|adoc|tex|bib|csv|tsv|jsonl?|json5|ya?ml|toml|ini|cfg|conf|xml|xsd|xslt?|svg|html?|s?css|less|srt|vtt|po|log|diff|patch|eml|ics|geojson)$/
export const NOTICE = /^(?:licen[cs]e|notice|authors|copying)/i
export const SCRIPT =
  /^\.(?:py|pyw|[cm]?[jt]sx?|sh|bash|zsh|fish|command|ps1|psm1|bat|cmd|vbs|wsf|rb|pl|php|lua|awk|applescript|scpt|r|jl)$/
const PROGRAM =
  /^\.(?:exe|com|scr|msix?|dll|so|dylib|node|jar|class|pyc|pyz|wasm|app|deb|rpm|appimage|apk|pkg|dmg|iso|img|lnk|hta|cpl|run|bin|(?:doc|xls|ppt)m|dotm|xlam)$/
const ARCHIVE = /^\.(?:zip|tar|gz|tgz|bz2|xz|zst|7z|rar|whl|docx|xlsx|pptx|odt|ods|odp|epub)$/
/** ELF, Windows, and the two forms of macOS. */
const PROGRAM_BEGINS = ['7f454c46', '4d5a', 'cffaedfe', 'cafebabe']
/** PNG, JPEG, GIF, TIFF, icons; fonts; WebP, WAV and AVI; MP3. */
const MEDIA_BEGINS = [
  ...['89504e47', 'ffd8ff', '47494638', '49492a00', '4d4d002a', '00000100'],
  ...['00010000', '4f54544f', '774f4646', '774f4632', '74746366'],
  ...['52494646', '494433', 'fffb'],
]

/**
 * What a file is that cannot be read as a text. Pictures and fonts do no harm by themselves; a command that runs one as
 * something else is found in the texts.
 */
export function kindOfBytes(type: string, bytes: Buffer): 'program' | 'archive' | 'media' | 'unreadable' {
  const begin = bytes.subarray(0, 4).toString('hex')
  const beginsAs = (marks: string[]) => marks.some((mark) => begin.startsWith(mark))
  if (PROGRAM.test(type) || beginsAs(PROGRAM_BEGINS)) return 'program'
  if (ARCHIVE.test(type)) return 'archive'
  return beginsAs(MEDIA_BEGINS) && !SCRIPT.test(type) ? 'media' : 'unreadable'
}
