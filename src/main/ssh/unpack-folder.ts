/** The scripts with which a server unpacks a folder that was uploaded, and puts it in its place. */
import { posix } from 'node:path'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { PackedFolder } from './pack-folder.ts'

const NO_UNZIP =
  'Remote unzip not found. Please install unzip (e.g. sudo apt-get install unzip / yum install unzip).'

export const CHECK_UNZIP = `command -v unzip >/dev/null || { echo ${quoteForShell(NO_UNZIP)} >&2; exit 1; }`

/** The exit code of `unzip` for it. */
export const DISK_FULL = 50

interface Arrived {
  /** The upload's own folder, in which all the other paths lie. */
  folder: string
  archive: string
  /** Holds the files that were sent apart from the archive, with numbers for names. */
  apart: string
  draft: string
}

/**
 * With these options, `unzip` takes the names letter by letter: it would else change letters that the server's language does
 * not have. It only warns of what it leaves out, so the entries are counted. There may be more than were sent: some servers
 * add files of their own, as beside new pictures.
 */
export function unpack({ archive, apart, draft, ...place }: Arrived, packed: PackedFolder): string {
  const folder = quoteForShell(draft)
  const moves = packed.apart.map(
    ({ name }, index) =>
      `mv ${quoteForShell(posix.join(apart, String(index)))} ${quoteForShell(posix.join(draft, name))} || exit`,
  )
  return `
    ${noteScript(place.folder)}
    mkdir ${folder} || exit
    case $(unzip -v 2>&1) in *UNICODE_SUPPORT*) names='-UU -^';; esac
    ${packed.count ? `unzip -qo $names ${quoteForShell(archive)} -d ${folder}` : ''}
    code=$?; [ $code -le 1 ] || exit $code
    ${moves.join('\n')}
    [ $(find ${folder} -print0 | LC_ALL=C tr -dc '\\000' | wc -c) -ge ${packed.count + moves.length + 1} ] && exit
    echo 'Not all that is in the folder could be unpacked on the server.' >&2
    exit 1`
}

/**
 * Looks for what would stop the merging half-way, and ends the script before anything is replaced. Else the folder would be
 * neither the old one nor the new one.
 */
const findInTheWay = (from: string, to: string) => `
    standing=$(cd ${from} && find . -exec sh -c 'for path; do
      place=$0/\${path#./}
      above=\${place%/*}
      if [ -d "$path" ] && ! [ -L "$path" ]; then
        [ -d "$place" ] && continue
        ! [ -e "$place" ] && ! [ -L "$place" ]
      else [ -L "$place" ] || ! [ -d "$place" ]
      fi && { [ -w "$above" ] || ! [ -e "$above" ]; } || echo "$place"
    done' ${to} {} + | head -n 5)
    [ -z "$standing" ] || { printf 'Nothing was replaced. These are in the way, or their folder is closed to you:\\n%s\\n' "$standing" >&2; exit 1; }`

/**
 * Where the server has a link to a file, the new content is written into that file. This comes before all else: if that file
 * was sent as well, its own content counts. On Windows, Git keeps each link as a text that says where it leads, which must
 * not get into the file.
 */
const writeBehindLinks = (from: string, to: string) => `
    (cd ${from} && find . -type f -exec sh -c 'for name; do
      place=$0/$name
      [ -L "$place" ] && [ -f "$place" ] || continue
      [ "$(head -c 4096 "$name")" = "$(readlink "$place")" ] || {
        cp -f -- "$place" "$copies" && { cat "$name" >"$place" || { cat "$copies" >"$place"; false; }; }
      } && rm -f "$name"
    done' ${to} {} +; rm -f "$copies") 2>/dev/null`

/**
 * Replaced files keep their owner, group, rights and access list. Where the old file is the user's own, the new content goes
 * into a copy of it, which has them all; files of others are overwritten. Where this fails, a file comes as it was sent.
 */
const keepRights = (copies: string) => `
    user=$(id -u); copies=${copies}; export user copies
    keep() {
      mkdir "$copies" && (cd "$1" && find . -maxdepth 1 -type f -exec sh -c 'for name; do
        place=$0/$name
        [ -f "$place" ] && ! [ -L "$place" ] || continue
        if [ "$user" = 0 ] || { [ -O "$place" ] && [ -G "$place" ]; }
        then printf "%s\\0" "$name"
        else cat "$name" >"$place" && rm -f "$name"
        fi
      done' "$2" {} + | xargs -0 sh -c '
        [ "$1" ] || exit
        new=$PWD
        (cd "$0" && cp -p -- "$@" "$copies")
        cp -f -- "$@" "$copies" && cd "$copies" && mv -f -- "$@" "$new"' "$2") 2>/dev/null
      rm -rf "$copies"
    }`

/**
 * Moves the folder to its place all at once, or merges it into the one that is there: file by file, each of them whole. What
 * only the old folder has stays, and so do the rights of its folders.
 */
export function putInPlace(
  { folder, draft }: Arrived,
  target: string,
  isNew: boolean,
  rights: PackedFolder['closed'],
): string {
  const [from, to] = [quoteForShell(draft), quoteForShell(target)]
  const folders = rights.map(({ name, mode }, index) => ({
    path: quoteForShell(posix.join(target, name)),
    mode: mode.toString(8),
    isOld: `old${index}`,
  }))
  // Rights are set from the inside out: behind a closed folder nothing can be changed any more. Some disks know no rights at
  // all.
  return `
    trap '' HUP PIPE
    ${noteScript(folder)}
    ${keepRights(quoteForShell(posix.join(folder, 'copies')))}
    merge() {
      keep "$1" "$2"
      find "$1" -maxdepth 1 ! -type d -exec sh -c 'exec mv -f -- "$@" "$0"' "$2/" {} + || exit
      for folder in "$1"/*/ "$1"/.[!.]*/ "$1"/..?*/; do
        [ -d "$folder" ] || continue
        folder=\${folder%/}
        if [ -d "$2/\${folder##*/}" ]; then merge "$folder" "$2/\${folder##*/}"
        else mv -- "$folder" "$2/" || exit
        fi
      done
    }
    ${isNew ? '' : findInTheWay(from, to)}
    ${folders.map(({ path, isOld }) => `[ -e ${path} ] && ${isOld}=1`).join('\n')}
    if ! [ -e ${to} ]; then mv ${from} ${to} || exit
    ${isNew ? `else echo ${quoteForShell(`${target} exists already.`)} >&2; exit 1` : `else ${writeBehindLinks(from, to)}; merge ${from} ${to}`}
    fi
    ${folders.map(({ path, mode, isOld }) => `[ "$${isOld}" ] || chmod ${mode} ${path} 2>/dev/null`).join('\n')}
    :`
}

/** Notes the number of the script's process, since it goes on alone after a lost line and `clear` waits for it. */
const noteScript = (folder: string) => `echo $$ >${quoteForShell(posix.join(folder, 'script'))}`

/** Ten minutes. By then the noted number may be that of another program. */
const MOST_LOOKS = 3000

/** Removes what the upload has left, once nobody works with it any more. */
export function clear(folder: string): string {
  const place = quoteForShell(folder)
  return `
    script=$(cat ${place}/script 2>/dev/null)
    looks=0
    while [ "$script" ] && kill -0 "$script" 2>/dev/null && [ $looks -lt ${MOST_LOOKS} ]; do
      # In a container nobody may take note of its end.
      grep -q '^State:.Z' "/proc/$script/status" 2>/dev/null && break
      looks=$((looks + 1)); sleep 0.2
    done
    rm -rf ${place}; rmdir ${quoteForShell(posix.dirname(folder))} 2>/dev/null; :`
}
