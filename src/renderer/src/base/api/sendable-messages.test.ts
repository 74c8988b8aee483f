import { expect, test } from 'vitest'
import { modelSays, userSays } from '#tests/support/model-page.ts'
import type { ContentBlock, ToolResultContent, UnifiedMessage } from './messages.ts'
import { toSendableMessages } from './sendable-messages.ts'

const text = (text: string): ContentBlock => ({ type: 'text', text })
const thought = (thinking: string): ContentBlock => ({ type: 'thinking', thinking })
const call = (id: string): ContentBlock => ({ type: 'tool_use', id, name: 'Read', input: {} })
const result = (toolUseId: string, content: ToolResultContent = 'done'): ContentBlock => ({
  type: 'tool_result',
  toolUseId,
  content,
})

const sent = (messages: UnifiedMessage[]) =>
  toSendableMessages(messages).map(({ role, content }) => [role, content])

const question = userSays('Read both')

test.each<[string, UnifiedMessage[], unknown[]]>([
  [
    'a stored turn goes out as the rounds that it was',
    [
      question,
      modelSays([
        thought('a first'),
        call('a'),
        text('now b'),
        call('b'),
        call('c'),
        thought('well'),
        text('Read.'),
      ]),
      userSays([result('a')]),
      userSays([result('b'), result('c')]),
      userSays('Thanks'),
    ],
    [
      ['user', 'Read both'],
      ['assistant', [thought('a first'), call('a')]],
      ['user', [result('a')]],
      ['assistant', [text('now b'), call('b'), call('c')]],
      ['user', [result('b'), result('c')]],
      ['assistant', [thought('well'), text('Read.')]],
      ['user', 'Thanks'],
    ],
  ],
  [
    'a filter takes what it has refused, and nothing of what was heard in silence before',
    [
      userSays('Lunch?'),
      modelSays(''),
      userSays('Something rude'),
      modelSays([{ type: 'cut_off', reason: 'filter' }]),
      userSays('Thanks'),
    ],
    [['user', 'Lunch?\n\nThanks']],
  ],
  [
    'what was said behind a call in the same answer stays before its result',
    [
      question,
      modelSays([call('a'), { ...text('moment'), isBeforeResult: true } as ContentBlock, text('Read.')]),
      userSays([result('a')]),
      userSays('Thanks'),
    ],
    [
      ['user', 'Read both'],
      ['assistant', [call('a'), { ...text('moment'), isBeforeResult: true }]],
      ['user', [result('a')]],
      ['assistant', [text('Read.')]],
      ['user', 'Thanks'],
    ],
  ],
  [
    'rounds of a run that still goes on stay as they were said',
    [
      question,
      modelSays([call('a'), text('moment')]),
      userSays([result('a')]),
      modelSays([call('b'), text('moment')]),
      userSays([result('b')]),
    ],
    [
      ['user', 'Read both'],
      ['assistant', [call('a'), text('moment')]],
      ['user', [result('a')]],
      ['assistant', [call('b'), text('moment')]],
      ['user', [result('b')]],
    ],
  ],
  [
    'a run stopped in a tool leaves out the call that has no result',
    [question, modelSays([text(''), call('a'), call('b')]), userSays([result('a')]), userSays('Go on')],
    [
      ['user', 'Read both'],
      ['assistant', [call('a')]],
      ['user', [result('a')]],
      ['user', 'Go on'],
    ],
  ],
  [
    'an answer that never began leaves one turn of the user',
    [question, modelSays(''), userSays([text('Again'), text(' \n')])],
    [['user', [text('Read both'), text('Again')]]],
  ],
  [
    'turns of the user that follow each other by themselves stay apart',
    [question, userSays('A summary of what was said'), modelSays('Good')],
    [
      ['user', 'Read both'],
      ['user', 'A summary of what was said'],
      ['assistant', 'Good'],
    ],
  ],
  [
    'a run stopped while thinking leaves no message that holds nothing else',
    [question, modelSays([thought('let me')]), userSays('Again')],
    [['user', 'Read both\n\nAgain']],
  ],
  [
    'a result stands behind its call, also when the user wrote in between',
    [question, modelSays([call('a')]), userSays('Be quick'), userSays([result('a'), text('Really')])],
    [
      ['user', 'Read both'],
      ['assistant', [call('a')]],
      ['user', [result('a')]],
      ['user', 'Be quick'],
      ['user', [text('Really')]],
    ],
  ],
  [
    'a result of blank texts is empty, not a list of nothing',
    [question, modelSays([call('a')]), userSays([result('a', [{ type: 'text', text: '' }])])],
    [
      ['user', 'Read both'],
      ['assistant', [call('a')]],
      ['user', [result('a', '')]],
    ],
  ],
  [
    'a result without its call is left out',
    [question, modelSays('Yes'), userSays([result('gone')]), userSays('Again')],
    [
      ['user', 'Read both'],
      ['assistant', 'Yes'],
      ['user', 'Again'],
    ],
  ],
  [
    'calls that a server numbered anew in every answer are told apart',
    [
      question,
      modelSays([call('0')]),
      userSays([result('0', 'A')]),
      modelSays([call('0')]),
      userSays([result('0', 'B')]),
    ],
    [
      ['user', 'Read both'],
      ['assistant', [call('0')]],
      ['user', [result('0', 'A')]],
      ['assistant', [call('0_')]],
      ['user', [result('0_', 'B')]],
    ],
  ],
  [
    'a call that was stopped does not get the result of a later one with its number',
    [
      question,
      modelSays([text('So'), call('0')]),
      userSays('Again'),
      modelSays([call('0')]),
      userSays([result('0')]),
    ],
    [
      ['user', 'Read both'],
      ['assistant', [text('So')]],
      ['user', 'Again'],
      ['assistant', [call('0')]],
      ['user', [result('0')]],
    ],
  ],
])('%s', (_name, messages, expected) => expect(sent(messages)).toEqual(expected))

const image = (mediaType: string, data: string): ContentBlock => ({
  type: 'image',
  source: { type: 'base64', mediaType, data },
})

test.each([
  ['a picture keeps its type', image('image/gif', 'AAAA'), image('image/gif', 'AAAA')],
  ['a JPEG named .png goes as what it is', image('image/png', '/9j/4AAQ'), image('image/jpeg', '/9j/4AAQ')],
  [
    'a type under the name that the servers give it',
    { type: 'image', source: { type: 'base64', media_type: 'image/webp', data: 'AAAA' } } as never,
    image('image/webp', 'AAAA'),
  ],
  [
    'a type that no server takes is named instead',
    image('image/svg+xml', 'PHN2Zz4='),
    text('[Image left out: the type image/svg+xml is not supported]'),
  ],
])('%s', (_name, block, expected) => {
  const shown: ContentBlock = { type: 'tool_result', toolUseId: 'a', content: [block as never] }
  const messages = [userSays([block]), modelSays([call('a')]), userSays([shown])]
  expect(sent(messages)).toEqual([
    ['user', [expected]],
    ['assistant', [call('a')]],
    ['user', [{ ...shown, content: [expected] }]],
  ])
})
