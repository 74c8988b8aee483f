/** An empty presentation: the colours, fonts and layouts that slides get without a template. */
import { newOffice } from './shared/office-file.mjs'

const TYPE = 'application/vnd.openxmlformats-officedocument.presentationml'
/**
 * Each part is an XML document of its own, so each root element has to declare these prefixes
 * again.
 */
const SPACES =
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"'

/**
 * A shape tree has to begin with these group properties. They take the id 1, so the shapes of a
 * page start at 2.
 */
const GROUP =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>'
const frame = ([x, y, width, height]) =>
  `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/></a:xfrm>`

/**
 * `body` is the rest of the opening `bodyPr` tag, including its `>`, so that it can bring
 * attributes, children or both: ` anchor="b"><a:normAutofit/>`. Without the `>` the XML would be
 * broken. With no `place` the shape has no frame and takes the position of the matching
 * placeholder in the master.
 */
const placeholder = (id, name, kind, place, { body = '>', style = '', text = name } = {}) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr><p:ph ${kind}/></p:nvPr></p:nvSpPr><p:spPr>${place ? frame(place) : ''}</p:spPr><p:txBody><a:bodyPr${body}</a:bodyPr><a:lstStyle>${style}</a:lstStyle><a:p>${text}</a:p></p:txBody></p:sp>`
/**
 * The text goes in unescaped, so it must not contain `&` or `<`.
 */
const words = (text) => `<a:r><a:rPr/><a:t>${text}</a:t></a:r>`

const box = (id, place, colour) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}"/><p:cNvSpPr/><p:nvPr userDrawn="1"/></p:nvSpPr><p:spPr>${frame(place)}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:solidFill><a:schemeClr val="${colour}"/></a:solidFill><a:ln><a:noFill/></a:ln></p:spPr><p:txBody><a:bodyPr/><a:lstStyle/><a:p><a:endParaRPr/></a:p></p:txBody></p:sp>`

/**
 * Places are x, y, width and height in EMU, 12700 to a point, on a slide of 12192000 by 6858000.
 * The title ends at 720000 + 10752000 = 11472000, which leaves the same margin on the right as on
 * the left.
 */
const TITLE = [720000, 380000, 10752000, 900000]
/**
 * Ends at 1480000 + 4680000 = 6160000, above the slide number at 6356000. `readPlaces` in deck.mjs
 * falls back on the same four numbers, so a change here belongs there too.
 */
const BODY = [720000, 1480000, 10752000, 4680000]
const NUMBER = [10872000, 6356000, 600000, 300000]

/**
 * Shared by two layouts and the master. `newPresentation` swaps the index for the master by
 * replacing the exact text ` idx="12"`, so that spelling has to stay.
 */
const number = placeholder(9, 'Slide Number', 'type="sldNum" sz="quarter" idx="12"', NUMBER, {
  body: ' anchor="ctr">',
  style:
    '<a:lvl1pPr algn="r"><a:defRPr sz="1100"><a:solidFill><a:schemeClr val="tx2"/></a:solidFill><a:latin typeface="+mn-lt"/></a:defRPr></a:lvl1pPr>',
  text: '<a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:rPr/><a:t>‹#›</a:t></a:fld>',
})

/**
 * Sizes are in hundredths of a point: 4400 is 44 points. The margin, indent and bullet are reset
 * because the subtitle would otherwise look like a list entry of the body style.
 */
const white = (size, weight = '') =>
  `<a:lvl1pPr marL="0" indent="0"><a:buNone/><a:defRPr sz="${size}"${weight}><a:solidFill><a:schemeClr val="bg1"/></a:solidFill></a:defRPr></a:lvl1pPr>`
/**
 * The white letters of `white` rely on this background. A layout that has a background also hides
 * the shapes of the master, here the bar at the left edge.
 */
const dark =
  '<p:bg><p:bgPr><a:solidFill><a:schemeClr val="accent1"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>'

/**
 * Each key becomes the `type` of its layout, by which `chooseLayout` in deck.mjs finds it; the
 * value holds name, background and shapes. The order of the keys decides file numbers and
 * relationship ids. Title and section have no slide number, so `readPlaces` reports none and their
 * slides get none.
 */
const LAYOUTS = {
  title: [
    'Title Slide',
    dark,
    [
      placeholder(2, 'Title', 'type="ctrTitle"', [960000, 1900000, 10272000, 1700000], {
        body: ' anchor="b"><a:normAutofit/>',
        style: white(4400, ' b="1"'),
        text: words('Title'),
      }),
      placeholder(3, 'Subtitle', 'type="subTitle" idx="1"', [960000, 3760000, 10272000, 1200000], {
        body: '><a:normAutofit/>',
        style: white(2200),
        text: words('Subtitle'),
      }),
    ],
  ],
  obj: [
    'Title and Content',
    '',
    [
      placeholder(2, 'Title', 'type="title"', undefined, { body: '>', text: words('Title') }),
      placeholder(3, 'Content', 'idx="1"', undefined, { body: '>', text: words('Text') }),
      number,
    ],
  ],
  secHead: [
    'Section',
    dark,
    [
      placeholder(2, 'Title', 'type="title"', [960000, 2400000, 10272000, 1400000], {
        body: ' anchor="ctr"><a:normAutofit/>',
        style: white(3600, ' b="1"'),
        text: words('Section'),
      }),
    ],
  ],
  titleOnly: [
    'Title Only',
    '',
    [placeholder(2, 'Title', 'type="title"', undefined, { body: '>', text: words('Title') }), number],
  ],
}

/**
 * Each level moves in by 285750 EMU, or 22.5 points, and the negative indent hangs the bullet in
 * that space: at depth 2 the text starts at 571500 and the bullet at 285750. `heightOf` in
 * deck.mjs reckons with 22 points per level, so both belong together.
 */
const level = (depth, size) =>
  `<a:lvl${depth}pPr marL="${depth * 285750}" indent="-285750" algn="l"><a:lnSpc><a:spcPct val="100000"/></a:lnSpc><a:spcBef><a:spcPts val="${depth === 1 ? 1000 : 500}"/></a:spcBef><a:buClr><a:schemeClr val="accent1"/></a:buClr><a:buFont typeface="Arial"/><a:buChar char="•"/><a:defRPr sz="${size}"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill><a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/></a:defRPr></a:lvl${depth}pPr>`

const TITLE_STYLE =
  '<a:lvl1pPr algn="l"><a:lnSpc><a:spcPct val="95000"/></a:lnSpc><a:buNone/><a:defRPr sz="3000" b="1"><a:solidFill><a:schemeClr val="tx2"/></a:solidFill><a:latin typeface="+mj-lt"/><a:ea typeface="+mj-ea"/></a:defRPr></a:lvl1pPr>'

/**
 * Shapes name colours such as `bg1` or `tx2`, and the master translates them into those of the
 * theme. Titles in `tx2` thus get `dk2`, the darkened main colour.
 */
const MAP =
  'bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"'

/** Makes a darker shade of the main colour, for headings. */
const darken = (colour) =>
  colour
    .match(/../g)
    .map((part) =>
      Math.round(Number.parseInt(part, 16) * 0.52)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')
    .toUpperCase()

/**
 * `colour` is six hexadecimal digits without `#`, since it goes into the XML as it is and `darken`
 * takes it apart in pairs.
 */
const theme = (colour) => {
  const paint = (name, value) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`
  // `phClr` stands for the colour that a shape brings along when it uses the style.
  const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
  const line = `<a:ln w="9525">${fill}</a:ln>`
  const effect = '<a:effectStyle><a:effectLst/></a:effectStyle>'
  const font = (kind) =>
    `<a:${kind}Font><a:latin typeface="Calibri"/><a:ea typeface="Microsoft YaHei"/><a:cs typeface=""/></a:${kind}Font>`
  // `darken` multiplies each channel by 0.52: 2F6DB5 has 47, 109 and 181, which become 24, 57 and
  // 94, so `dk2` is 18395E.
  const colours = [
    ['dk1', '262B33'],
    ['lt1', 'FFFFFF'],
    ['dk2', darken(colour)],
    ['lt2', 'EEF1F5'],
    ['accent1', colour],
    ['accent2', 'E07B39'],
    ['accent3', '3C9D6B'],
    ['accent4', 'B0489B'],
    ['accent5', 'C9A227'],
    ['accent6', '6B7280'],
    ['hlink', '0B5CAD'],
    ['folHlink', '6B4FA0'],
  ]
  // The format asks for at least three entries in each of the style lists, hence the repeats.
  return `<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="Plain"><a:themeElements><a:clrScheme name="Plain">${colours.map(([name, value]) => paint(name, value)).join('')}</a:clrScheme><a:fontScheme name="Plain">${font('major')}${font('minor')}</a:fontScheme><a:fmtScheme name="Plain"><a:fillStyleLst>${fill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${line.repeat(3)}</a:lnStyleLst><a:effectStyleLst>${effect.repeat(3)}</a:effectStyleLst><a:bgFillStyleLst>${fill.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`
}
/** The typeface of tables and of whatever a user adds: without it, each would have one of its own. */
const DEFAULTS = `<p:defaultTextStyle>${[1, 2, 3, 4, 5].map((depth) => `<a:lvl${depth}pPr><a:defRPr sz="1800"><a:solidFill><a:schemeClr val="tx1"/></a:solidFill><a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/><a:cs typeface="+mn-cs"/></a:defRPr></a:lvl${depth}pPr>`).join('')}</p:defaultTextStyle>`
const THEME_TYPE = 'application/vnd.openxmlformats-officedocument.theme+xml'

export function newPresentation(colour) {
  const names = Object.keys(LAYOUTS)
  // The body sizes in the master, 22, 19, 17, 16 and 16 points, are repeated in `SIZES` of
  // deck.mjs, which estimates from them how much text fits. The ids of the layouts count on from
  // 2147483649, right after that of the master, as masters and layouts may not share an id.
  const office = newOffice('ppt/presentation.xml', {
    'ppt/presentation.xml': {
      type: `${TYPE}.presentation.main+xml`,
      text: `<p:presentation ${SPACES}><p:sldMasterIdLst/><p:sldIdLst/><p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/>${DEFAULTS}</p:presentation>`,
    },
    'ppt/theme/theme1.xml': { type: THEME_TYPE, text: theme(colour) },
    'ppt/slideMasters/slideMaster1.xml': {
      type: `${TYPE}.slideMaster+xml`,
      text: `<p:sldMaster ${SPACES}><p:cSld><p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg1"/></a:solidFill><a:effectLst/></p:bgPr></p:bg><p:spTree>${GROUP}${box(7, [0, 0, 180000, 6858000], 'accent1')}${placeholder(2, 'Title', 'type="title"', TITLE, { body: ' anchor="ctr"><a:normAutofit/>', text: words('Title') })}${placeholder(3, 'Text', 'type="body" idx="1"', BODY, { body: '><a:normAutofit/>', text: words('Text') })}${number.replace(' idx="12"', ' idx="4"')}</p:spTree></p:cSld><p:clrMap ${MAP}/><p:sldLayoutIdLst>${names.map((_, index) => `<p:sldLayoutId id="${2147483649 + index}" r:id="rId${index + 1}"/>`).join('')}</p:sldLayoutIdLst><p:txStyles><p:titleStyle>${TITLE_STYLE}</p:titleStyle><p:bodyStyle>${[2200, 1900, 1700, 1600, 1600].map((size, index) => level(index + 1, size)).join('')}</p:bodyStyle><p:otherStyle/></p:txStyles></p:sldMaster>`,
    },
    ...Object.fromEntries(
      Object.entries(LAYOUTS).map(([type, [name, background, shapes]], index) => [
        `ppt/slideLayouts/slideLayout${index + 1}.xml`,
        {
          type: `${TYPE}.slideLayout+xml`,
          text: `<p:sldLayout ${SPACES} type="${type}" preserve="1"${background ? ' showMasterSp="0"' : ''}><p:cSld name="${name}">${background}<p:spTree>${GROUP}${shapes.join('')}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sldLayout>`,
        },
      ]),
    ),
  })
  const master = 'ppt/slideMasters/slideMaster1.xml'
  // The text of the master already names its layouts as rId1, rId2 and so on. They must therefore
  // be related first and in the order of `LAYOUTS`, with the theme after them.
  for (const index of names.keys()) {
    office.relate(master, 'slideLayout', `ppt/slideLayouts/slideLayout${index + 1}.xml`)
    office.relate(`ppt/slideLayouts/slideLayout${index + 1}.xml`, 'slideMaster', master)
  }
  office.relate(master, 'theme', 'ppt/theme/theme1.xml')
  const id = office.relate(office.main, 'slideMaster', master)
  office.relate(office.main, 'theme', 'ppt/theme/theme1.xml')
  // The first child of the presentation is the empty `sldMasterIdLst`. Its entry is added here
  // because the relationship id is known only now; an element placed before that list would
  // receive it instead.
  office.tree(office.main).children[0].children.push({
    name: 'p:sldMasterId',
    attributes: { id: '2147483648', 'r:id': id },
    children: [],
  })
  return office
}

/** Pages with a speaker's notes have a master of their own. */
export function addNotesMaster(office) {
  // The notes master gets a theme part of its own, in a fixed colour that does not follow the one
  // given to `newPresentation`.
  const [master, colours] = ['ppt/notesMasters/notesMaster1.xml', 'ppt/theme/themeNotes1.xml']
  office.write(colours, theme('2F6DB5'))
  office.declarePart(colours, THEME_TYPE)
  office.write(
    master,
    `<p:notesMaster ${SPACES}><p:cSld><p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg1"/></a:solidFill><a:effectLst/></p:bgPr></p:bg><p:spTree>${GROUP}<p:sp><p:nvSpPr><p:cNvPr id="2" name="Slide"/><p:cNvSpPr><a:spLocks noGrp="1" noRot="1" noChangeAspect="1"/></p:cNvSpPr><p:nvPr><p:ph type="sldImg" idx="2"/></p:nvPr></p:nvSpPr><p:spPr>${frame([685800, 1143000, 5486400, 3086100])}</p:spPr></p:sp>${placeholder(3, 'Notes', 'type="body" sz="quarter" idx="3"', [685800, 4400550, 5486400, 3600450], { body: '>', text: words('Notes') })}</p:spTree></p:cSld><p:clrMap ${MAP}/><p:notesStyle><a:lvl1pPr><a:defRPr sz="1200"/></a:lvl1pPr></p:notesStyle></p:notesMaster>`,
  )
  office.declarePart(master, `${TYPE}.notesMaster+xml`)
  office.relate(master, 'theme', colours)
  const id = office.relate(office.main, 'notesMaster', master)
  const list = {
    name: 'p:notesMasterIdLst',
    attributes: {},
    children: [{ name: 'p:notesMasterId', attributes: { 'r:id': id }, children: [] }],
  }
  // The format wants this list right after that of the slide masters and before that of the
  // slides, so it goes in at index 1. That counts on the slide masters being the first child.
  office.tree(office.main).children.splice(1, 0, list)
  return master
}

/**
 * `shapes` is finished XML whose ids must start at 2, after the group. The root is `p:sld`, or
 * `p:notes` when `kind` is "notes".
 */
export const emptySlide = (shapes, kind = 'sld') =>
  `<p:${kind} ${SPACES}><p:cSld><p:spTree>${GROUP}${shapes}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:${kind}>`
export const partType = (name) => `${TYPE}.${name}+xml`
