/*
 * Shows the members that make up a talk with an agent, as a section that the gallery finds by its
 * three exports `title`, `id` and `Section`. Each specimen gets a function that draws its example
 * for a surface, inverted or not. Only `Conversation` keeps state and answers; the other examples
 * have fixed props and handlers that do nothing. `STEPS` and `COMMAND` are shared by several
 * examples, which copy them with changes and leave the originals as they are.
 */
import './agent-conversation.css';
import { type ReactNode, useState } from 'react';
import {
  AgentCommandConfirmation,
  AgentMessage,
  AgentPanel,
  type AgentPanelItem,
  ArcBurst,
  Button,
  Plan,
  type PlanStepRecord,
  PromptComposer,
} from '../../kit.ts';
import { Row, Specimen } from '../specimen.tsx';

export const title = 'Agent conversation';
/**
 * The gallery uses it as the element's id, as the target of links and in `#` selectors, so it has
 * to be unique among the sections and need no escaping.
 */
export const id = 'agent-conversation';

export function Section() {
  return (
    <>
      <Specimen name="AgentPanel" note="Write something: the last word is the agent's.">
        {(inverted) => <Conversation inverted={inverted} />}
      </Specimen>
      <Specimen name="AgentMessage" note="The agent's text stands on the surface, the designer's in a bubble.">
        {(inverted) => <Messages inverted={inverted} />}
      </Specimen>
      <Specimen name="PromptComposer" note="Enter sends, Shift and Enter begin a new line.">
        {(inverted) => <Composers inverted={inverted} />}
      </Specimen>
      <Specimen name="AgentCommandConfirmation" note="The whole command, where it runs and what it changes.">
        {(inverted) => <Confirmations inverted={inverted} />}
      </Specimen>
      <Specimen name="Plan" note="Judged before it runs, followed while it does.">
        {(inverted) => <Plans inverted={inverted} />}
      </Specimen>
      <Specimen name="ArcBurst" note="Decoration in the shape of the mark.">
        {() => (
          <div className="arc-burst-examples">
            <ArcBurst />
            <ArcBurst orientation="bottom-right" glow />
            <ArcBurst variant="spectrum" />
            <ArcBurst variant="spectrum" orientation="top-left" />
          </div>
        )}
      </Specimen>
    </>
  );
}

/**
 * Caught halfway: two steps are completed, one is running and the last has no status yet. `Plans`
 * finds the step to fail by the id "build", so renaming that id here would leave its failed
 * example without an error.
 */
const STEPS: PlanStepRecord[] = [
  {
    id: 'spec',
    title: 'Write the spec for DatePicker',
    status: 'completed',
    result: 'specs/date-picker.yaml, with eleven states and the keyboard pattern for grids.',
  },
  {
    id: 'tokens',
    title: 'Add the missing tokens',
    status: 'completed',
    details: 'calendar.day.size\ncalendar.day.background.selected',
  },
  {
    id: 'build',
    title: 'Build the component and its stories',
    status: 'running',
    details: 'Six of nine stories render.',
  },
  { id: 'check', title: 'Check contrast and keyboard use' },
];

/**
 * Has neither an id nor a status, since each user adds its own: `conversation` puts the id on the
 * item around it, and `Confirmations` passes a `requestId`.
 */
const COMMAND = {
  command: 'npm install --save-exact @internationalized/date@3.8.2',
  summary: 'The calendar needs date arithmetic that knows other calendars than the Gregorian one.',
  workingDirectory: 'packages/web',
  expectedChanges: ['package.json and package-lock.json', 'One package in node_modules'],
};

/**
 * The talk as it stands at first, with one item of each type that the example uses. The id
 * "command" is what `decide` has to be called with to find the request.
 */
function conversation(): AgentPanelItem[] {
  return [
    {
      id: 'ask',
      type: 'message',
      author: 'user',
      content: <p>Build a date picker. It has to work with the keyboard alone.</p>,
    },
    {
      id: 'answer',
      type: 'message',
      author: 'agent',
      content: (
        <>
          <p>
            I’ll base it on the existing <code>TextInput</code> and <code>Popover</code>. Two decisions for you:
          </p>
          <ul>
            <li>Weeks start on the day that the user’s locale says.</li>
            <li>Typing a date works as well as picking one.</li>
          </ul>
        </>
      ),
    },
    {
      id: 'plan',
      type: 'plan',
      plan: { title: 'DatePicker for web', state: 'running', steps: STEPS, headingLevel: 'h3' },
    },
    { id: 'command', type: 'command_confirmation', request: COMMAND },
  ];
}

/** A host in small: it keeps the items and the draft, and answers. */
function Conversation({ inverted }: { inverted: boolean }) {
  // React calls `conversation` itself for the first drawing only. Each `Conversation` on the page
  // has its own items and draft, so writing in one leaves the others alone.
  const [items, setItems] = useState(conversation);
  const [draft, setDraft] = useState('');
  // The id comes from the number of items before it: with four at the start, the first message
  // sent is "message-4" and the answer "message-5". That stays unique only as long as no item is
  // removed.
  const add = (author: 'user' | 'agent', content: ReactNode) =>
    setItems((before) => [...before, { id: `message-${before.length}`, type: 'message', author, content }]);
  // Takes the status first and returns the handler that gets the id. Only the matching request is
  // copied with its new status; the other items stay the same objects. The check of `type` also
  // tells TypeScript that the item has a `request`.
  const decide = (status: 'approved' | 'rejected') => (command: string) =>
    setItems((before) =>
      before.map((item) =>
        item.id === command && item.type === 'command_confirmation'
          ? { ...item, request: { ...item.request, status } }
          : item,
      ),
    );
  return (
    <AgentPanel
      className="agent-panel-example"
      inverted={inverted}
      density="compact"
      items={items}
      draft={draft}
      onDraftChange={setDraft}
      contextLabel="DatePicker"
      activity="Read specs/text-input.yaml, then tokens/calendar.json."
      activityCount={2}
      onApproveCommand={decide('approved')}
      onRejectCommand={decide('rejected')}
      onSend={(text) => {
        // Both calls run in one event, before React draws again. They add up, and in this order,
        // because `add` works on the list it is handed and not on `items`.
        add('user', text);
        add('agent', 'Noted. I’ll take it up once the stories render.');
        // The panel's draft is held here, so sending has to empty it here, too.
        setDraft('');
      }}
    />
  );
}

function Messages({ inverted }: { inverted: boolean }) {
  // The stylesheet excerpt is a string in braces, because JSX would read its own braces as
  // expressions and fold its line breaks into spaces.
  return (
    <Row direction="column">
      <AgentMessage author="user" inverted={inverted}>
        Why did the focus ring change?
      </AgentMessage>
      <AgentMessage inverted={inverted}>
        <p>
          <code>color.focus</code> now points to <code>cyan.600</code>. On white it reaches 3.7 : 1, before it was 2.4.
        </p>
        <pre>
          <code>{':focus-visible {\n  outline: 2px solid var(--color-focus);\n}'}</code>
        </pre>
      </AgentMessage>
      <AgentMessage status="error" inverted={inverted} onRetry={() => {}}>
        The provider did not answer within a minute.
      </AgentMessage>
    </Row>
  );
}

function Composers({ inverted }: { inverted: boolean }) {
  // One composer with all its extras, one while sending and one after a failure. The last two have
  // an `aria-label` of their own to tell them apart. `defaultText` needs no state here, unlike the
  // draft in `Conversation`.
  return (
    <>
      <PromptComposer
        inverted={inverted}
        contextLabel="Button / Primary"
        headerActions={
          <Button size="small" variant="ghost" inverted={inverted}>
            Clear
          </Button>
        }
        defaultText="Make the pressed state calmer and keep the contrast."
        attachment="button-pressed.png"
        onRemoveAttachment={() => {}}
        toolsContent="Figma, accessibility check, token search"
        onVoice={() => {}}
        onSend={() => {}}
      />
      <PromptComposer
        inverted={inverted}
        aria-label="Prompt composer while sending"
        density="compact"
        status="sending"
        defaultText="Rename every spacing token to the new scale."
        onSend={() => {}}
        onStop={() => {}}
      />
      <PromptComposer
        inverted={inverted}
        aria-label="Prompt composer after a failure"
        density="compact"
        status="error"
        errorMessage="The message was not sent. Check the connection and send it again."
        defaultText="Add a dark mode for the charts."
        onSend={() => {}}
      />
    </>
  );
}

function Confirmations({ inverted }: { inverted: boolean }) {
  // The same command twice, told apart by `requestId`: once still to be decided, once approved and
  // therefore without handlers.
  return (
    <>
      <AgentCommandConfirmation
        {...COMMAND}
        requestId="install"
        inverted={inverted}
        onApprove={() => {}}
        onReject={() => {}}
      />
      <AgentCommandConfirmation
        {...COMMAND}
        requestId="installed"
        density="compact"
        status="approved"
        inverted={inverted}
      />
    </>
  );
}

function Plans({ inverted }: { inverted: boolean }) {
  // Picks the fields one by one to leave out `status` and `result`: a plan that waits for approval
  // can't have completed steps. "Add the missing tokens" keeps its details, but no longer counts
  // as completed.
  const pending = STEPS.map((step): PlanStepRecord => ({ id: step.id, title: step.title, details: step.details }));
  const failed = STEPS.map((step): PlanStepRecord => {
    if (step.id !== 'build') return step;
    // The spread comes first, so "error" replaces "running" while the title and details stay. The
    // steps before it remain completed, and the one after it still has no status.
    return { ...step, status: 'error', defaultExpanded: true, error: 'Story “Range” needs a locale and got none.' };
  });
  // Three stages of a plan: waiting for a decision, running with a failed step, and still being
  // generated, when there are no steps to show.
  return (
    <>
      <Plan
        title="DatePicker for web"
        headingLevel="h4"
        steps={pending}
        inverted={inverted}
        showComment
        onApprove={() => {}}
        onReject={() => {}}
      />
      <Plan
        title="DatePicker for web"
        headingLevel="h4"
        state="running"
        density="compact"
        steps={failed}
        inverted={inverted}
      />
      <Plan title="New plan" headingLevel="h4" state="generating" density="compact" steps={[]} inverted={inverted} />
    </>
  );
}
