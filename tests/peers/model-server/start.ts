/** `npm run model-server`: a model to try the application with, on this machine and without an account. */
import { answerFriendly } from './friendly-script.ts'
import { startModelServer } from './model-server.ts'

/** Always the same, so that an address entered once keeps working. */
const PORT = 41_900

const { address } = await startModelServer(answerFriendly, Number(process.env.PORT ?? PORT)).catch(
  (error) => {
    console.error(
      error.code === 'EADDRINUSE'
        ? `Port ${PORT} is taken, perhaps by another model server. Choose another: PORT=41901 npm run model-server`
        : error,
    )
    process.exit(1)
  },
)

console.log(`A scripted model answers at ${address}

In the application open Settings (Ctrl+,), AI Providers, and add one with "+":

  Protocol                 Address
  OpenAI Chat Completions  ${address}/v1
  OpenAI Responses         ${address}/v1
  Anthropic Messages       ${address}

Type anything as its key and press "Fetch Models"; with the Anthropic protocol add the model "scripted-model" by
hand instead. Switch it on if it is still off.

Then say "List the files here", "Read README.md" or anything else. Ctrl+C ends it.`)
