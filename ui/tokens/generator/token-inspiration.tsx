/*
 * Switches one panel between four steps, chosen from the agent's state: questions, run, chat and
 * form. What the designer writes is held here and handed down, since the view of a step is
 * unmounted when another takes its place. Answers, stops and requests go to the agent, and its
 * changed state then brings up the next step. The focus follows the step, unless it is in use
 * elsewhere.
 */
import './token-inspiration.css';
import { useEffect, useRef, useState } from 'react';
import { ownWords } from '../../../common/agent/own-words.ts';
import { ErrorNotice } from '../../agent/error-notice.tsx';
import { Questionnaire } from '../../agent/questionnaire.tsx';
import { useImageAttachments } from '../../inspiration/use-image-attachments.ts';
import { Button, isFocusFree, Spinner } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { AgentLog } from './agent-log.tsx';
import { InspirationForm } from './inspiration-form.tsx';
import type { TokenAgent } from './token-agent.ts';
import { ChatLines, TokenChat } from './token-chat.tsx';

interface TokenInspirationProps {
  agent: TokenAgent;
  onDone: () => void;
}

/** Where the designer has the agent write the tokens: first a description, then the run, then what to change. */
export function TokenInspiration({ agent, onDone }: TokenInspirationProps) {
  const isRunning = useStore(agent.state, (now) => now.isRunning);
  const hasGenerated = useStore(agent.state, (now) => now.hasGenerated);
  const questionnaire = useStore(agent.state, (now) => now.pendingQuestionnaire);
  // Here, so that what was asked for is still there after a run that was stopped.
  const [request] = useState(() => agent.state.get().request);
  // Read at mounting only; a later request to the agent doesn't overwrite what stands in the
  // field.
  const [description, setDescription] = useState(ownWords(request?.prompt ?? ''));
  // Turns the images of the earlier request back into attachments: the first one, of type
  // `image/png`, becomes `data:image/png;base64,…` with the name "Image 1".
  const attachments = useImageAttachments(
    request?.images.map(({ media_type, data }, index) => ({
      dataUrl: `data:${media_type};base64,${data}`,
      name: `Image ${index + 1}`,
    })),
  );
  const [text, setText] = useState('');
  // A second set of attachments, apart from those of the description, so that clearing the chat's
  // images after a change leaves the form's alone.
  const change = { text, setText, attachments: useImageAttachments() };
  // The order decides, and has to match the branches drawn below. During a later run both
  // `isRunning` and `hasGenerated` can be true, and the run wins; open questions win over both.
  const step = questionnaire ? 'questions' : isRunning ? 'run' : hasGenerated ? 'chat' : 'form';
  const panel = useRef<HTMLDivElement>(null);
  // Runs at mounting and at each change of step. Focus that sits on something outside the panel's
  // own element is left there.
  useEffect(() => {
    // What was pressed to get there is gone.
    if (!isFocusFree() && document.activeElement !== panel.current) return;
    // The chat has a field to write in at once; in the other steps the panel itself takes the
    // focus, which its `tabIndex` of -1 allows.
    const field = step === 'chat' ? panel.current?.querySelector('textarea') : null;
    (field ?? panel.current)?.focus();
  }, [step]);
  return (
    <div ref={panel} className="token-inspiration__step" tabIndex={-1}>
      {questionnaire ? (
        <div className="token-inspiration token-inspiration--scrolls token-inspiration--asks">
          <Questionnaire
            questionnaire={questionnaire}
            onSubmit={agent.submitQuestionnaire}
            onSkip={() => agent.submitQuestionnaire(null)}
          />
        </div>
      ) : isRunning ? (
        <Running agent={agent} />
      ) : hasGenerated ? (
        <TokenChat agent={agent} change={change} onDone={onDone} />
      ) : (
        <InspirationForm
          agent={agent}
          // What the studio made of a brief counts as long as the brief stands.
          worded={request && ownWords(request.prompt) === description ? request.prompt : null}
          onDone={onDone}
          {...{ description, setDescription, attachments }}
        />
      )}
    </div>
  );
}

/**
 * Stands in for the chat while the agent works, with the lines so far above its activity. A
 * hindrance comes with the time of the next try, an error with the mark that it is being fixed;
 * both can show together.
 */
function Running({ agent }: { agent: TokenAgent }) {
  const label = useStore(agent.state, (now) => now.activityLabel);
  const error = useStore(agent.state, (now) => now.error);
  const { hindrance, retryAt } = useStore(agent.state, (now) => now);
  return (
    <div className="token-inspiration">
      <ChatLines agent={agent} className="token-chat__scroller--short" />
      <p className="token-inspiration__activity" role="status">
        <Spinner size="small" announce={false} />
        {label ?? 'Generating tokens...'}
      </p>
      <AgentLog events={useStore(agent.state, (now) => now.events)} />
      {hindrance && <ErrorNotice raw={hindrance} retryAt={retryAt} />}
      {error && <ErrorNotice raw={error} fixing />}
      <Button className="token-inspiration__stop" variant="secondary" size="small" onClick={agent.stop}>
        Stop
      </Button>
    </div>
  );
}
