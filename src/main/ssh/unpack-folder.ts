/** What a server does with a folder that has arrived there in pieces. */
import { posix } from 'node:path'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { PackedFolder } from './pack-folder.ts'

const NO_UNZIP =
  'Remote unzip not found. Please install unzip (e.g. sudo apt-get install unzip / yum install unzip).'

export const CHECK_UNZIP = `command -v unzip >/dev/null || { echo ${quoteForShell(NO_UNZIP)} >&2; exit 1; }`

/** The exit code of `unzip` for it. */
export const DISK_FULL = 50

interface Arrived {
  /** Of its own, for all the others. */
  folder: string
  archive: string
  /** The files that came by themselves lie here, with their numbers for names. */
  apart: string
  draft: string
}

/**
 * The names are taken as they are, letter by letter, where the program can do that: it would else write those that the
 * server's language does not have in another way. Of what it leaves out it only warns. The server itself may put more there,
 * as some do beside new pictures.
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

/** What would stop the merging half-way, and leave a folder that is neither the old one nor the new one. */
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
 * What links lead to is written where it is, before all else: where it was sent itself, that counts. And on Windows Git has for
 * each link a text that says where it leads, which must not get into the file there.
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
 * What is replaced keeps its owner, group, rights and access list: the new content goes into copies, which have all that where
 * the old file is the user's own. Others are written where they are. Whatever fails in this comes as it was sent.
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
 * All at once, or into the folder that is there: file by file, each of them whole, while whatever it has beyond this one
 * stays, and the rights of its folders.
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
  // From the inside out: behind a closed folder nothing can be changed any more. Some disks know no rights at all.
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

/** After a lost line it goes on alone. */
const noteScript = (folder: string) => `echo $$ >${quoteForShell(posix.join(folder, 'script'))}`

/** Ten minutes. By then its number may be that of another program. */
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
