/*
 * Draws a short conversation from fixed data: a question by the user and an answer made of steps,
 * an error and a line of facts. `RecordSamples` gives the frame of the two messages, and `Steps`
 * fills the inside of the answer. There is no state and no store, so every status shown is written
 * out in the markup and nothing moves on from it. Buttons have no handlers either. What can be
 * tried is what the components do by themselves, such as opening a step.
 */
import {
  Check,
  CircleCheck,
  CircleX,
  Copy,
  FilePen,
  FilePlus,
  LoaderCircle,
  Maximize2,
  Search,
  Square,
  TriangleAlert,
  UserRound,
  UserRoundPlus,
} from 'lucide-react'
import { Badge } from '../components/ui/Badge.tsx'
import { Button, IconButton } from '../components/ui/Button.tsx'
import { Input } from '../components/ui/Input.tsx'
import { MessageFrame } from '../components/ui/MessageFrame.tsx'
import { TerminalPlate } from '../components/ui/Plate.tsx'
import { StatusDot } from '../components/ui/StatusDot.tsx'
import { Step, StepError } from '../components/ui/Step.tsx'
import { RunBox, ToneBox } from '../components/ui/ToneBox.tsx'

/** What a conversation is made of, in its states. */
export function RecordSamples() {
  // The steps stand in a `ui-steps` box, while the error box and the facts come after it as part
  // of the message itself, so the error reads as the end of the answer and not as a failed step.
  // The user's message has a time and a copy button; the model's has neither, which shows the
  // frame with and without them.
  return (
    <div className="ui-conversation">
      <div className="ui-column flex flex-col gap-7">
        <MessageFrame
          speaker="user"
          avatar={<UserRound />}
          name="You"
          time="14:32"
          actions={
            <span className="under-pointer">
              <Button variant="ghost" size="sm" icon={<Copy />}>
                Copy
              </Button>
            </span>
          }
        >
          <p className="text-base">Which of these reminders went out twice? 只看三月份的。</p>
          <div className="facts">27 tokens</div>
        </MessageFrame>
        <MessageFrame speaker="assistant" avatar={<Search />} name="Model">
          <div className="ui-steps">
            <Steps />
          </div>
          <ToneBox tone="danger" mark={<TriangleAlert />}>
            <strong className="text-danger">Error:</strong> The balance is used up: top it up, or choose
            another model. <span className="text-ink-soft">(Your credit balance is too low.)</span>
          </ToneBox>
          <div className="facts">
            <span>
              13k tokens (12k↓ 678↑ · 10k cached) · <span className="text-success">$0.02</span>
            </span>
            <span>Total: 12s</span>
          </div>
        </MessageFrame>
      </div>
    </div>
  )
}

/**
 * Returns a fragment, so its steps become direct children of the `ui-steps` box of the caller. A
 * wrapping element here would stand between the two and could break styles that count on direct
 * children.
 */
function Steps() {
  // Steps differ in three ways: the mark, the body and whether they start open. Tool calls carry a
  // `StatusDot`, one for each status shown; steps about files carry a file icon and show their
  // outcome at the end, as an icon with an `aria-label`. The step with the status `unknown` has no
  // children, to show one with nothing inside. "Read 3 files" nests a second `ui-steps` box, and
  // `RunBox` holds a step of its own. Texts with `\n` are string expressions, because JSX folds
  // line breaks in plain text into spaces.
  return (
    <>
      <Step mark={<StatusDot status="thinking" />} name="Thinking for 6s" defaultOpen>
        <p className="max-h-80 overflow-y-auto text-ink-soft">
          Reminders are sent by a job at 8:00. The retry after a timeout does not look whether
          <i className="ui-cursor" />
        </p>
      </Step>
      <Step mark={<StatusDot status="thought" />} name="Thought for 14s">
        Done
      </Step>
      <Step mark={<StatusDot status="streaming" />} name="Grep" summary="receiving args...">
        …
      </Step>
      <Step
        mark={<StatusDot status="pending_approval" />}
        name="Bash"
        summary="git push --force-with-lease origin reminders-once-only"
      >
        …
      </Step>
      <Step mark={<StatusDot status="completed" />} name="Read 3 files" defaultOpen>
        <div className="ui-steps">
          <Step mark={<StatusDot status="completed" />} name="Read" summary="reminders/send.ts" facts="0.1s">
            …
          </Step>
          <Step
            mark={<StatusDot status="completed" />}
            name="Read"
            summary="reminders/催款函.ts"
            facts="0.1s"
          >
            …
          </Step>
        </div>
      </Step>
      <Step mark={<StatusDot status="error" label="Failed" />} name="Read" facts="0.0s" defaultOpen>
        <StepError title="Error">ENOENT: no such file or directory, open 'src/reminders/sent.ts'</StepError>
      </Step>
      <Step mark={<StatusDot status="unknown" />} name="mcp__warehouse__list_parts" />
      <Step mark={<StatusDot status="running" />} name="Bash" defaultOpen>
        <TerminalPlate
          command="npm run dev"
          facts={
            <>
              Terminal <Badge tone="info">running</Badge> 2 lines
              <IconButton label="Copy" size="sm" icon={<Copy />} />
            </>
          }
          footer={
            <>
              <Button variant="ghost" size="sm">
                Send Ctrl+C
              </Button>
              <Button variant="stop" size="sm" icon={<Square />}>
                Stop process
              </Button>
              <Input aria-label="Input" placeholder="Type terminal input and press Enter" />
            </>
          }
        >
          <pre>{'ready in 412 ms\n➜ http://localhost:5173/'}</pre>
        </TerminalPlate>
      </Step>
      <Step
        tone="warning"
        mark={<FilePen />}
        name="发票通知.test.ts"
        isFile
        summary="mail/发票通知.test.ts"
        facts={
          <span>
            <span className="text-success">+12</span> <span className="text-danger">-11</span> 0.2s
          </span>
        }
        end={<CircleCheck aria-label="Done" className="text-success" />}
      />
      <Step
        tone="success"
        isRunning
        mark={<FilePlus />}
        name="once-only.ts"
        isFile
        summary="reminders/once-only.ts"
        badge={<Badge tone="success">new</Badge>}
        end={<LoaderCircle aria-label="Running" className="ui-spinner text-info" />}
      />
      <Step
        tone="danger"
        mark={<FilePen />}
        name="send.ts"
        isFile
        defaultOpen
        end={<CircleX aria-label="Failed" className="text-danger" />}
      >
        <StepError>The text to replace stands in the file 3 times: add the lines around it.</StepError>
      </Step>
      <RunBox
        tone="agent"
        icon={<Search />}
        title="Code Search"
        badge={
          <Badge tone="agent" live>
            working
          </Badge>
        }
        description="Find every place that sends a reminder"
        facts="iter 4 · 11 calls · 38.2s"
        actions={<IconButton label="View details" size="sm" icon={<Maximize2 />} />}
      >
        <Step mark={<StatusDot status="running" />} name="Grep" summary="sendReminder" />
      </RunBox>
      <ToneBox tone="accent" mark={<UserRoundPlus />} title="Teammate Spawned">
        tests — writes the missing cases
      </ToneBox>
      <ToneBox tone="success" mark={<Check />} title="Questions answered">
        {'Q: Which name should the folders carry?\nA: The supplier’s name today'}
      </ToneBox>
    </>
  )
}
