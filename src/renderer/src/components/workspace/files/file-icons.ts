/*
 * Picks the icon and colour of a file from the end of its name. The groups are spread into one map
 * when the module loads, and iconOf looks names up there, falling back to a plain icon without a
 * colour.
 */
import {
  File,
  FileArchive,
  FileBraces,
  FileCode,
  FileImage,
  FileSpreadsheet,
  FileTerminal,
  FileText,
  type LucideIcon,
} from 'lucide-react'

interface FileIcon {
  icon: LucideIcon
  /** The colours of code serve here too: they are the only ones that stand for no state. */
  colour?: string
}

/**
 * Extensions are split at single spaces and must be in lower case with their dot, as iconOf looks
 * them up.
 */
const group = (extensions: string, icon: LucideIcon, colour?: string) =>
  extensions
    .split(' ')
    .map((extension): [string, FileIcon] => [extension, { icon, ...(colour && { colour }) }])

const EXT_ICONS = new Map([
  ...group('.ts .tsx', FileCode, 'text-code-function'),
  ...group('.js .jsx', FileCode, 'text-warning'),
  ...group('.py', FileCode, 'text-code-string'),
  ...group('.rs .html', FileCode, 'text-code-number'),
  ...group('.go', FileCode, 'text-code-type'),
  ...group('.json', FileBraces, 'text-warning'),
  ...group('.md .txt .log .conf .cfg .ini .toml .env', FileText),
  ...group('.sh .bash .zsh', FileTerminal),
  ...group('.zip .tar .gz .tgz .bz2 .xz .7z .rar', FileArchive),
  ...group('.csv .tsv .xls .xlsx', FileSpreadsheet),
  ...group('.yaml .yml', FileText, 'text-code-keyword'),
  ...group('.css', FileCode, 'text-agent'),
  ...group('.svg .png .jpg .gif', FileImage, 'text-code-string'),
])

export function iconOf(name: string): FileIcon {
  // The last dot counts: "a.tar.gz" is looked up as ".gz", and ".env" as a whole.
  const dot = name.lastIndexOf('.')
  return (dot >= 0 && EXT_ICONS.get(name.slice(dot).toLowerCase())) || { icon: File }
}
