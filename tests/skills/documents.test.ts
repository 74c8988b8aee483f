/** Word documents and presentations. What is made is read by other programs than their own. */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CFB } from '@e965/xlsx'
import { expect } from 'vitest'
import {
  bytes,
  folder,
  officeFile,
  officePart,
  testCases,
  text,
  use,
  wordFile,
  wordHtml,
  wordText,
} from './use-skills.ts'

/**
 * The price is bold and the word before it is not, so a search for 'is {{price}}' has to reach
 * over a change of looks.
 */
const LETTER =
  '# Offer\n\nDear {{name}},\n\nthe price is **{{price}} euros**, due *within 14 days*.\n\n1. Desk\n2. Lamp\n'

/** A box and a list, as Word wrote them into forms before 2007. */
const OLD_FORM = wordFile(
  [
    '<w:checkBox><w:default w:val="0"/></w:checkBox>',
    '<w:ddList><w:listEntry w:val="Choose"/><w:listEntry w:val="Club"/></w:ddList>',
  ]
    .map(
      (data) =>
        `<w:p><w:r><w:t>I am </w:t><w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar><w:fldChar w:fldCharType="end"/></w:r></w:p>`,
    )
    .join(''),
)

/** A table whose first cell goes over two rows. */
const JOINED = wordFile(
  `<w:tbl>${[
    ['<w:vMerge w:val="restart"/>', 'Plan', 'Ann'],
    ['<w:vMerge/>', '', 'Bob'],
  ]
    .map(
      ([merge, topic, name]) =>
        `<w:tr><w:tc><w:tcPr>${merge}</w:tcPr><w:p><w:r><w:t>${topic}</w:t></w:r></w:p></w:tc><w:tc><w:p><w:r><w:t>${name}</w:t></w:r></w:p></w:tc></w:tr>`,
    )
    .join('')}</w:tbl>`,
)

/** A line written from right to left, whose letters have a size of their own, as Word writes it. */
const ARABIC = wordFile(
  '<w:p><w:pPr><w:bidi/></w:pPr><w:r><w:rPr><w:b/><w:sz w:val="20"/><w:szCs w:val="32"/><w:rtl/></w:rPr><w:t>هاتف 050</w:t></w:r></w:p>',
)

/**
 * Gives the names of the parts whose unpacked bytes contain the words. Links and comments lie in
 * parts of their own, so this finds leftovers that the visible text would not show. Words that are
 * split by tags are missed, and a part without content counts as empty.
 */
async function partsWith(name: string, words: string) {
  const parts: { name: string; content?: Uint8Array }[] = CFB.read(await bytes(name), {
    type: 'buffer',
  }).FileIndex
  return parts.filter(({ content }) => Buffer.from(content ?? []).includes(words)).map((part) => part.name)
}

// In each case the files are the input, the commands run on them in order, and look picks out what
// expected describes. A command that has to be refused is run within look instead, where its
// stderr can be caught.
testCases([
  {
    name: 'a text becomes a Word document with its headings, lists, tables and links',
    files: {
      'a.md':
        '# Report\n\nMs Lee\\\nRome\\\n\nSee\n[this](https://example.com).\n\n## Costs\n\n- one\n  - two\n\n|a|b|\n|-|-:|\n|1|2|\n',
    },
    commands: [['word-documents/create.mjs', 'a.md', '--out', 'a.docx', '--contents']],
    // The \1 ties the link in the contents to the heading: both must have the same _Toc number.
    // The single # becomes the title, a plain paragraph, so ## is the first level of headings and
    // turns into h1.
    look: () => wordHtml('a.docx'),
    expected: expect.stringMatching(
      /^<p>Report<\/p>.*<a href="#(_Toc\d+)">Costs<\/a>.*<p>Ms Lee<br \/>Rome<\/p>.*<a href="https:\/\/example.com">this<\/a>.*<h1><a id="\1"><\/a>Costs<\/h1><ul><li>one<ul><li>two<\/li><\/ul><\/li><\/ul><table>.*<strong>a<\/strong>/,
    ),
  },
  {
    name: 'a Word document has the direction and the language of its text',
    files: {
      'ar.md': 'رقم 2027-003، ISO 9001.\n\nHansen GmbH\n\n|البند|السعر|\n|-|-:|\n|رف|640 €|\n',
      'de.md': 'Guten Tag',
      'ar.json': '{ "document 1": "مساء الخير" }',
    },
    commands: [
      ['word-documents/create.mjs', 'ar.md', '--language', 'ar', '--out', 'ar.docx'],
      ['word-documents/create.mjs', 'de.md', '--language', 'de', '--out', 'de.docx'],
      [
        'translate-documents/shared/texts.mjs',
        'apply',
        'de.docx',
        'ar.json',
        '--language',
        'ar',
        '--out',
        'b.docx',
      ],
    ],
    // In the Arabic document, the Latin line 'Hansen GmbH' gets no bidi but stands on the right.
    // The German document, once translated, keeps de-DE in its lang and gets ar-EG beside it,
    // because w:bidi names the language of right-to-left text separately.
    look: async () => {
      const read = async (name: string) => {
        // The w:bidiVisual of a table stands outside of paragraphs, so it is matched by itself and
        // gets an entry of its own.
        const paragraphs = (await officePart(name, '/word/document.xml')).match(
          /<w:bidiVisual|<w:p[ >].*?<\/w:p>/g,
        )
        // Picks the marks of direction and language and the words, in the order of the XML.
        // bidiVisual has to come before bidi, or only its first four letters would match. A w:bidi
        // followed by a w:jc with the value left gives 'bidi jc w:val=left', once the quotation
        // marks are taken out.
        const marks = /(?<=<w:)(?:bidiVisual|bidi|rtl|jc w:val="\w+|lang [^/]+)|(?<=>)[^<]+/g
        return paragraphs?.map((each) => each.match(marks)?.join(' ').replaceAll('"', ''))
      }
      return [await read('ar.docx'), await read('de.docx'), await read('b.docx')]
    },
    expected: [
      [
        // The mark U+200E before the number keeps its parts in their order.
        'bidi rtl lang w:bidi=ar-EG رقم  lang w:bidi=ar-EG \u200e2027-003 rtl lang w:bidi=ar-EG ،  lang w:bidi=ar-EG ISO 9001 rtl lang w:bidi=ar-EG .',
        'jc w:val=right lang w:bidi=ar-EG Hansen GmbH',
        'bidiVisual',
        'bidi jc w:val=left rtl lang w:bidi=ar-EG البند',
        'bidi jc w:val=left rtl lang w:bidi=ar-EG السعر',
        'bidi jc w:val=left rtl lang w:bidi=ar-EG رف',
        'bidi jc w:val=left lang w:bidi=ar-EG 640 rtl lang w:bidi=ar-EG \u00a0€',
        // The paragraph below the table.
        'bidi',
      ],
      ['lang w:val=de-DE Guten Tag'],
      ['bidi rtl lang w:val=de-DE w:bidi=ar-EG مساء الخير'],
    ],
  },
  {
    name: 'a form is read from its side, whatever names are filled in',
    files: {
      'a.md': '# Visa\n\nName: {{name}}\n\n|Name|Age|\n|-|-|\n|{{name}}|30|\n',
      'new.json': '{ "{{name}}": "محمد علي حسن" }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'a.docx', 'new.json', '--out', 'b.docx'],
    ],
    // One w:bidi is expected, before the cell that holds nothing but the name: 'Name: …' still
    // begins with Latin letters. The \w* would also reveal a w:bidiVisual, so the table itself
    // must not have been turned round.
    look: async () =>
      (await officePart('b.docx', '/word/document.xml')).match(/<w:bidi\w*|[^<>]+(?=<\/w:t>)/g),
    expected: ['Visa', 'Name: محمد علي حسن', 'Name', 'Age', '<w:bidi', 'محمد علي حسن', '30'],
  },
  {
    name: 'an Arabic text keeps its size when a word of it changes',
    files: { 'a.docx': ARABIC, 'new.json': '{ "050": "+966 50" }' },
    commands: [['word-documents/shared/texts.mjs', 'replace', 'a.docx', 'new.json', '--out', 'b.docx']],
    // Word takes the size of a w:rtl run from w:szCs, here 32, and does not apply w:sz or w:b to
    // it. The new number goes into a run without w:rtl, where w:sz counts, so a copied 20 would
    // make it smaller and a copied w:b would make it bold. Hence 32 in both sizes and no w:b.
    look: async () =>
      (await officePart('b.docx', '/word/document.xml')).match(/(?<=<w:rPr>).*?(?=<\/w:rPr>)/g),
    expected: ['<w:sz w:val="32"/><w:szCs w:val="32"/><w:rtl/>', '<w:sz w:val="32"/><w:szCs w:val="32"/>'],
  },
  {
    name: 'slides have the direction and the language of their text, also once they are translated',
    files: {
      'a.md': '## Prices\n\n|Item|Price|\n|-|-|\n|Desk|9|\n',
      'ar.json':
        '{ "slides/slide1 1": "الأسعار", "slides/slide1 2": "البند", "slides/slide1 3": "السعر", "slides/slide1 4": "مكتب" }',
      'both.md': '## Words of the contract\n\n|بائع|Seller|\n|-|-|\n|سعر|Price|\n',
      'b.md': '## الأسعار\n\n|البند|السعر|\n|-|-|\n|مكتب|9|\n',
    },
    commands: [
      ['presentations/create.mjs', 'a.md', '--language', 'en-GB', '--out', 'en.pptx'],
      ['presentations/create.mjs', 'b.md', '--language', 'ar', '--out', 'ar.pptx'],
      ['presentations/create.mjs', 'both.md', '--language', 'en', '--out', 'both.pptx'],
      [
        'presentations/shared/texts.mjs',
        'apply',
        'en.pptx',
        'ar.json',
        '--language',
        'ar',
        '--out',
        'b.pptx',
      ],
    ],
    // The table of a slide that is read from right to left has its columns swapped in the XML:
    // السعر comes before البند. read.mjs puts them back, so مكتب is first again. The presentation
    // both.pptx is English, so its Arabic first column stays where it is.
    look: async () => {
      // Attributes come in the order in which they are written: 'rtl=1 algn=r' for the title,
      // 'algn=r rtl=1' for a cell. Another order would fail here although the slide looked the
      // same.
      const marks = /(?<= )(?:rtl|algn|lang)="[^"]*"|(?<=<a:t>)[^<]+/g
      const read = async (name: string) =>
        (await officePart(name, '/ppt/slides/slide1.xml')).match(marks)?.join(' ').replaceAll('"', '')
      // b.pptx is en.pptx with the texts of ar.json. That file has nothing for '9', which
      // therefore keeps lang=en-GB, but its cell is turned round with the others.
      return [
        await read('en.pptx'),
        await read('ar.pptx'),
        await read('b.pptx'),
        (await use(['presentations/read.mjs', 'ar.pptx'])).match(/.*مكتب.*/)?.[0],
        (await use(['presentations/read.mjs', 'both.pptx'])).match(/.*سعر.*/)?.[0],
      ]
    },
    expected: [
      'lang=en-GB Prices algn=l lang=en-GB Item algn=l lang=en-GB Price algn=l lang=en-GB Desk algn=l lang=en-GB 9 lang=en-GB 1',
      'rtl=1 algn=r lang=ar-EG الأسعار algn=r rtl=1 lang=ar-EG السعر algn=r rtl=1 lang=ar-EG البند algn=r rtl=1 lang=ar-EG 9 algn=r rtl=1 lang=ar-EG مكتب rtl=1 algn=r lang=ar-EG 1',
      'rtl=1 algn=r lang=ar-EG الأسعار algn=r rtl=1 lang=ar-EG السعر algn=r rtl=1 lang=ar-EG البند algn=r rtl=1 lang=en-GB 9 algn=r rtl=1 lang=ar-EG مكتب rtl=1 algn=r lang=en-GB 1',
      '| مكتب | 9 |',
      '| سعر | Price |',
    ],
  },
  {
    name: 'each chapter has its own footnotes, and what a template says stays with it',
    files: {
      'old.md':
        '# Old\n\nFor Miller[^1], [who](https://example.com/Miller)\n\n[^1]: [Miller](https://x.com/Miller)',
      'notes.json': '[{ "text": "For Miller", "comment": "Miller" }]',
      'a.md':
        '# A\n\nOne[^1]\n\n[^1]: See\n[this](https://example.com/a).\n\n    More.\n# B\n\nTwo[^1]\n\n[^1]: Second.\n- three\n\n[^2]: Named nowhere.\n\n```\n[^1]: code\n```\n',
    },
    commands: [
      ['word-documents/create.mjs', 'old.md', '--out', 'old.docx'],
      ['word-documents/review.mjs', 'old.docx', 'notes.json', '--out', 'reviewed.docx'],
      ['word-documents/create.mjs', 'a.md', '--template', 'reviewed.docx', '--out', 'a.docx'],
      ['word-documents/read.mjs', 'a.docx', '--out', 'read.md'],
    ],
    // Both chapters call their footnote [^1], and reading numbers them 1 and 2. The note [^2] is
    // referred to nowhere and the line in the code block is code, so both stay as text. Miller was
    // in the text, a footnote, two links and a comment of the template: no part of the new file
    // may still contain it.
    look: async () => [
      await text('read.md'),
      // The order of the footnotes in their own file counts for some programs.
      (await officePart('a.docx', 'footnotes.xml')).replace(/<[^>]+>/g, ''),
      await partsWith('a.docx', 'Miller'),
    ],
    expected: [
      '# A\n\nOne[^1]\n\n# B\n\nTwo[^2]\n\n- three\n\n[^2]: Named nowhere.\n\n```\n[^1]: code\n```\n\n[^1]: See [this](https://example.com/a). More.\n[^2]: Second.\n',
      expect.stringMatching(/^\s*See this\.More\. Second\.$/),
      [],
    ],
  },
  {
    name: 'a footnote has its link also in a template whose own have none',
    files: {
      'old.docx': officeFile('word/document.xml', {
        'word/_rels/document.xml.rels':
          '<Relationships><Relationship Id="a" Type="x/footnotes" Target="footnotes.xml"/></Relationships>',
        'word/document.xml': '<w:document xmlns:w="w"><w:body/></w:document>',
        'word/footnotes.xml':
          '<w:footnotes xmlns:w="w"><w:footnote w:id="0" w:type="separator"/></w:footnotes>',
      }),
      'a.md': 'One[^1]\n\n[^1]: https://example.com',
    },
    commands: [['word-documents/create.mjs', 'a.md', '--template', 'old.docx', '--out', 'a.docx']],
    look: () => officePart('a.docx', '/word/footnotes.xml'),
    // The prefix `r:` has to be explained by `xmlns:r`, or no program opens the file.
    expected: expect.stringMatching(/ xmlns:r=.*<w:hyperlink r:id=/),
  },
  {
    name: 'a form is filled in, also where its looks change within a word, and reviewed with tracked changes',
    files: {
      'a.md': LETTER,
      'new.json': '{ "{{name}}": "Ms Lee & Sons", "is {{price}}": "is 1,200" }',
      'notes.json': '[{ "text": "within 14 days", "change": "within 30 days", "comment": "Too short" }]',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'form.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'form.docx', 'new.json', '--out', 'filled.docx'],
      ['word-documents/review.mjs', 'filled.docx', 'notes.json', '--out', 'reviewed.docx'],
      ['word-documents/read.mjs', 'reviewed.docx', '--changes', '--out', 'read.md'],
      ['word-documents/clean.mjs', 'reviewed.docx', '--out', 'final.docx'],
      ['word-documents/clean.mjs', 'reviewed.docx', '--reject', '--out', 'as before.docx'],
    ],
    // Looks at the same change from three sides: accepted, rejected, and with both wordings
    // marked. Index 2 is the third paragraph, the sentence with the price. The italics stay in
    // both wordings, and the comment shows as [^1].
    look: async () => [
      await wordText('final.docx'),
      (await wordText('as before.docx'))[2],
      await text('read.md'),
    ],
    expected: [
      ['Offer', 'Dear Ms Lee & Sons,', 'the price is 1,200 euros, due within 30 days.', 'Desk', 'Lamp'],
      'the price is 1,200 euros, due within 14 days.',
      expect.stringContaining('{-*within 14 days*-}{+*within 30 days*+}[^1]'),
    ],
  },
  {
    name: 'words and numbers are found whole, unless their parts are asked for',
    files: {
      'a.md':
        'Pallet: (100 €), crane: 1.100 €, 1 100 € or 1’**100 €**. The mail and its e-mail. Mr Hill, Ms Hillman. 共100 €。北京市。',
      'new.json': '{ "100 €": "120 €", "mail": "post", "Hill": "Dale", "北京": "上海" }',
      'parts.json': '{ "Hill": "Dale" }',
      'wrong.json': '[{ "text": "00 €", "change": "1 €" }]',
      'notes.json': '[{ "text": "100 €", "occurrence": 2, "change": "1 €" }]',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/review.mjs', 'a.docx', 'notes.json', '--out', 'reviewed.docx'],
    ],
    // A find counts only where no longer number or word goes on around it. '100 €' is found twice,
    // in the brackets and after 共, but not in '1.100 €', '1 100 €' or '1’100 €', even though the
    // last one changes its looks in the middle. Chinese has no spaces between words, so 北京 counts
    // as whole in 北京市.
    look: async () => {
      const replace = ['word-documents/shared/texts.mjs', 'replace']
      // b.docx has Mr Dale already when --parts runs, so the only Hill left there is the one in
      // Hillman. Occurrences are counted among whole finds alone: number 2 of '100 €' is the one
      // after 共. The slice drops the first line and the empty rest after the last line break.
      return [
        (await use([...replace, 'a.docx', 'new.json', '--out', 'b.docx'])).split('\n').slice(1, -1),
        await wordText('b.docx'),
        await use([...replace, 'b.docx', 'parts.json', '--parts', '--out', 'c.docx']),
        await use(['word-documents/review.mjs', 'a.docx', 'wrong.json', '--out', 'd.docx']).catch(
          ({ stderr }) => stderr,
        ),
        await use(['word-documents/read.mjs', 'reviewed.docx', '--changes']),
      ]
    },
    expected: [
      [
        '"100 €" → "120 €", places: 2',
        '- Pallet: ([100 €]), crane: 1.100 €, 1 100 € or…',
        '- …Mr Hill, Ms Hillman. 共[100 €]。北京市。',
        '"mail" → "post", places: 1',
        '- …€, 1 100 € or 1’100 €. The [mail] and its e-mail. Mr Hill, Ms…',
        '"Hill" → "Dale", places: 1',
        '- …The mail and its e-mail. Mr [Hill], Ms Hillman. 共100 €。北京市。',
        '"北京" → "上海", places: 1',
        '- …Mr Hill, Ms Hillman. 共100 €。[北京]市。',
        'Left as they were: "1.100 €", "1 100 €", "1’100 €", "e-mail", "Hillman". If you mean them, too, name them whole, or add --parts.',
      ],
      [
        'Pallet: (120 €), crane: 1.100 €, 1 100 € or 1’100 €. The post and its e-mail. Mr Dale, Ms Hillman. 共120 €。上海市。',
      ],
      expect.stringContaining('[Hill]man'),
      expect.stringContaining('"00 €" was not found, only as a part of "100 €"'),
      expect.stringContaining('共{-100 €-}{+1 €+}。'),
    ],
  },
  {
    name: 'boxes and lists of older forms are filled in, also of templates',
    files: {
      'a.dotx': OLD_FORM,
      'new.json': '{ "document 1": ["I am ", "☒"], "document 2": ["I am ", "Club"] }',
      'wrong.json': '{ "document 2": ["I am ", "Firm"] }',
    },
    commands: [
      ['word-documents/shared/texts.mjs', 'list', 'a.dotx', '--out', 'texts.json'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.dotx', 'new.json', '--out', 'b.docx'],
    ],
    // A box is listed as ☐ or ☒ and a list as its chosen entry, each as a text of its own after 'I
    // am '. Nothing is chosen yet in OLD_FORM, so its first entry, 'Choose', is shown. An answer
    // that is not among the entries is refused, and the possible ones are named.
    look: async () => [
      JSON.parse(await text('texts.json')),
      await use(['word-documents/read.mjs', 'b.docx']),
      await use([
        'word-documents/shared/texts.mjs',
        'apply',
        'a.dotx',
        'wrong.json',
        '--out',
        'c.docx',
      ]).catch(({ stderr }) => stderr),
    ],
    expected: [
      { 'document 1': ['I am ', '☐'], 'document 2': ['I am ', 'Choose'] },
      'I am ☒\n\nI am Club\n',
      expect.stringContaining('"Firm" cannot be chosen here, only "Choose", "Club"'),
    ],
  },
  {
    name: 'a table of a form gets more rows in the looks of one that it has',
    files: {
      'a.md': 'Items\n\n|What|Price|\n|-|-:|\n|*Desk*|**?**|\n|Total|?|\n',
      'values.json':
        '{ "document 5": "240", "below document 4": [["Lamp", "90"], ["Chair", "50"]], "document 7": "380" }',
      'wrong.json': '{ "below document 4": [["Lamp"]] }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'values.json', '--out', 'b.docx'],
    ],
    // The texts are numbered through the file: Items 1, What 2, Price 3, Desk 4, its price 5,
    // Total 6, its price 7. The numbers are those from before rows are added, so 'document 7' is
    // still the total although two more rows stand above it. Five cells are aligned to the right:
    // Price, 240, 90, 50 and 380. Fewer would mean that the new rows lost the alignment of the one
    // they copy.
    look: async () => [
      await use(['word-documents/read.mjs', 'b.docx']),
      (await officePart('b.docx', '/word/document.xml')).match(/<w:jc w:val="right"\/>/g)?.length,
      await use([
        'word-documents/shared/texts.mjs',
        'apply',
        'a.docx',
        'wrong.json',
        '--out',
        'c.docx',
      ]).catch(({ stderr }) => stderr),
    ],
    expected: [
      'Items\n\n| **What** | **Price** |\n| --- | --- |\n| *Desk* | **240** |\n| *Lamp* | **90** |\n| *Chair* | **50** |\n| Total | 380 |\n',
      5,
      expect.stringContaining('each a list of 2 texts'),
    ],
  },
  {
    name: 'a new row belongs to the joined cell above it, unless it has a text of its own there',
    files: { 'a.docx': JOINED, 'rows.json': '{ "below document 4": [["", "Cem"], ["Costs", "Dora"]] }' },
    commands: [['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'rows.json', '--out', 'b.docx']],
    // The continued cell below Plan is empty but counts as text 3, which makes Bob 4. In the first
    // new row the empty text goes on with the joined cell, as a w:vMerge without a value says.
    // Costs is a text, so its cell carries no w:vMerge and the joining ends there.
    look: async () =>
      (await officePart('b.docx', '/word/document.xml')).match(/<w:vMerge[^>]*>|(?<=<w:t[^>]*>)[^<]+/g),
    expected: [
      '<w:vMerge w:val="restart"/>',
      'Plan',
      'Ann',
      '<w:vMerge/>',
      'Bob',
      '<w:vMerge/>',
      'Cem',
      'Costs',
      'Dora',
    ],
  },
  {
    name: 'the free cells of a form are filled in, and what is replaced keeps its looks',
    files: {
      'a.md': 'Call **Monday**, noon\n\n|Name||\n|-|-|\n|Town||\n',
      'values.json': '{ "document 3": "李伟", "document 5": "Rome" }',
      'new.json': '{ "Call Monday": "Call Tuesday" }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'list', 'a.docx', '--empty', '--out', 'a.json'],
      ['word-documents/shared/texts.mjs', 'apply', 'a.docx', 'values.json', '--out', 'b.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'b.docx', 'new.json', '--out', 'c.docx'],
    ],
    // With --empty, cells without text are listed, too, under the numbers by which apply fills
    // them: 3 and 5. The first paragraph changes its looks twice, so it is a list of three texts.
    // Replacing 'Call Monday' touches two of them, and Tuesday has to end up bold while Call does
    // not.
    look: async () => [JSON.parse(await text('a.json')), await wordHtml('c.docx')],
    expected: [
      {
        'document 1': ['Call ', 'Monday', ', noon'],
        'document 2': 'Name',
        'document 3': '',
        'document 4': 'Town',
        'document 5': '',
      },
      expect.stringMatching(/Call <strong>Tuesday<\/strong>, noon.*Name.*李伟.*Town.*Rome/),
    ],
  },
  {
    name: 'a line break in a new text is one in the document and in the slides',
    files: {
      'a.md': 'Dear {{name}},\n\n|Town||\n|-|-|\n|Desk|9|\n',
      'slides.md': '## {{name}}\n- One',
      'new.json': '{ "{{name}}": "Ms Lee\\n\\nHome" }',
      'values.json': '{ "document 3": "Rome\\nItaly", "below document 4": [["Lamp\\nred", "1"]] }',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/shared/texts.mjs', 'replace', 'a.docx', 'new.json', '--out', 'b.docx'],
      ['word-documents/shared/texts.mjs', 'apply', 'b.docx', 'values.json', '--out', 'c.docx'],
      ['presentations/create.mjs', 'slides.md', '--out', 'a.pptx'],
      ['presentations/shared/texts.mjs', 'replace', 'a.pptx', 'new.json', '--out', 'b.pptx'],
    ],
    // 'Ms Lee', an empty line and 'Home' need two breaks in a row within one paragraph, and the
    // comma has to follow Home. In the slide, the expression allows no run between the two breaks
    // and asks for a run of its own for each of the two lines.
    look: async () => [
      await wordHtml('c.docx'),
      (await officePart('b.pptx', '/ppt/slides/slide1.xml')).match(/(?<=<a:p>)<a:r>.*?(?=<\/a:p>)/)?.[0],
    ],
    expected: [
      expect.stringMatching(/Dear Ms Lee<br \/><br \/>Home,.*Rome<br \/>Italy.*Lamp<br \/>red/),
      expect.stringMatching(
        /^<a:r>((?!<a:r>).)*Ms Lee<\/a:t><\/a:r>(<a:br>((?!<a:r>).)*){2}<a:r>.*Home<\/a:t><\/a:r>$/,
      ),
    ],
  },
  {
    name: 'an outline becomes slides with a table and notes, and takes the looks of another presentation',
    files: {
      'a.md':
        '# Move\nIn March\n\n## It costs less\n\n|a|b|\n|-|-|\n|1|2|\n\nNotes: Slowly.\n\n## Two\n### Old\n- x\n### New\n- y\n',
      'b.md': '# Other\n\n## Only *this*\n- 一[^a]\n  - two\n\n[^a]: Source',
    },
    commands: [
      ['presentations/create.mjs', 'a.md', '--out', 'a.pptx'],
      ['presentations/create.mjs', 'b.md', '--template', 'a.pptx', '--out', 'b.pptx'],
      ['presentations/read.mjs', 'a.pptx', '--out', 'a.txt'],
      ['presentations/read.mjs', 'b.pptx', '--out', 'b.txt'],
    ],
    // b.pptx has a.pptx as its template, yet none of the three slides of a.pptx may turn up in it.
    // The footnote is read as a small ¹ with its source below the list.
    look: async () => [await text('a.txt'), await text('b.txt')],
    expected: [
      '## Slide 1: Move\n\nIn March\n\n## Slide 2: It costs less\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n\nNotes: Slowly.\n\n## Slide 3: Two\n\nOld\n- x\n\nNew\n- y\n',
      '## Slide 1: Other\n\n## Slide 2: Only this\n\n- 一¹\n  - two\n\n¹ Source\n',
    ],
  },
  {
    name: 'two versions of a document are compared word by word, whatever their clauses are numbered',
    files: {
      'a.md': '## Rent\n\n1. You may leave.\n2. We pay.',
      'b.md': '## Rent\n\n1. New.\n2. You must leave.\n3. We pay.',
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
      ['word-documents/create.mjs', 'b.md', '--out', 'b.docx'],
      ['word-documents/compare.mjs', 'a.docx', 'b.docx', '--out', 'changes.md'],
    ],
    // The new clause moves 'You may leave' from 1 to 2 and 'We pay' from 2 to 3. Numbers are not
    // compared, so 'We pay' is not listed at all, and in the other clause only may and must
    // differ. The slice drops the two lines at the top and the empty rest at the end.
    look: async () => (await text('changes.md')).split('\n').slice(2, -1),
    expected: ['In "Rent":', '- {+New.+}', '- You {-may -}{+must +}leave.'],
  },
  {
    name: 'a picture is found whatever signs are in its name',
    files: { '100% #1.png': await readFile('resources/tray.png'), 'a.md': '![a](<100% #1.png>)' },
    commands: [
      ['pdf/create.mjs', 'a.md', '--out', 'a.pdf'],
      ['word-documents/create.mjs', 'a.md', '--out', 'a.docx'],
    ],
    // In a URL, # would begin a fragment and % an escape, so the name has to be taken as it is.
    // Thirty characters are just enough to see that the picture is embedded. Of the PDF, only that
    // it can be made is tested.
    look: async () => (await wordHtml('a.docx')).slice(0, 30),
    expected: '<p><img alt="a" src="data:imag',
  },
  {
    name: 'a photo stands upright in a document, as it does everywhere else',
    files: {
      'a.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>',
      'a.md': '![a](turned.jpg)',
    },
    commands: [['pictures/change.mjs', 'a.svg', '--out', 'a.jpg']],
    look: async () => {
      // The note of a camera that says which side is up, and nothing else.
      const note = Buffer.from(
        'ffe10022457869660000' + '49492a0008000000' + '0100' + '120103000100000006000000' + '00000000',
        'hex',
      )
      const photo = await bytes('a.jpg')
      // The note goes behind the first two bytes, the marker with which each JPEG begins; in front
      // of them, it would keep the file from being read as one.
      await writeFile(
        join(folder, 'turned.jpg'),
        Buffer.concat([photo.subarray(0, 2), note, photo.subarray(2)]),
      )
      await use(['word-documents/create.mjs', 'a.md', '--out', 'a.docx'])
      await use(['word-documents/read.mjs', 'a.docx', '--pictures', 'found'])
      // The pixels are still 40 wide and 20 high, and only the note turns them. Both the photo
      // itself and the picture taken out of the Word document again have to measure 20 × 40.
      return (await use(['pictures/info.mjs', 'turned.jpg', 'found'])).match(/\d+ × \d+/g)
    },
    expected: ['20 × 40', '20 × 40'],
  },
])
