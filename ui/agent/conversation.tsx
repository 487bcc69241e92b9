import './chat/agent-chat.css';
import { Frame } from 'lucide-react';
import { type ReactNode, useMemo, useRef } from 'react';
import { ImageAttachments } from '../inspiration/image-attachments.tsx';
import { AgentPanel, type AgentPanelItem, Badge, Button, Icon } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { requestDraft } from '../workspace/request-draft.ts';
import { useDraftImages } from './chat/draft-images.ts';
import { feedOf, messageId } from './chat/feed.tsx';
import {
  FIGMA_LINK_PATTERN,
  figmaSelectionPrompt,
  useFigmaPluginStatus,
  type WorkMode,
} from './chat/figma-selection.ts';
import { useIsWriting } from './chat/is-writing.ts';
import { RunFigures } from './chat/run-figures.tsx';
import { RunningAnswer } from './chat/running-answer.tsx';
import type { WordedRequest } from './request-change.ts';
import type { ChatMessage, CommandRequest } from './session/session-state.ts';

export { PlanProgress } from './chat/plan-progress.tsx';

export interface AgentChatProps {
  messages: readonly ChatMessage[];
  /** The agent is in the middle of its next message, which shows itself. */
  isAnswering?: boolean;
  commandRequests: readonly CommandRequest[];
  /** The newest request that is pending waits for its answer. */
  commandAwaitingApproval: boolean;
  /** What the agent does now, or null. */
  activity: string | null;
  mode: WorkMode;
  /** Above the conversation. */
  notices?: ReactNode;
  /** What else travels with the next message. */
  context?: ReactNode;
  /** Sends what is written, or a request that the studio has made of it. */
  onSend: (request?: WordedRequest) => void;
  onResolveCommand: (isAllowed: boolean) => void;
  autoApproveCommands: boolean;
  onAutoApproveCommandsChange: (autoApprove: boolean) => void;
}

/** The conversation with the agent. */
export function AgentChat({
  messages,
  isAnswering = false,
  commandRequests,
  commandAwaitingApproval,
  activity,
  mode,
  notices,
  context,
  onSend,
  onResolveCommand,
  autoApproveCommands,
  onAutoApproveCommandsChange,
}: AgentChatProps) {
  const isRunning = activity !== null;
  const chat = useRef<HTMLDivElement>(null);
  const isWriting = useIsWriting(chat);
  const { text, attachments, takeOver } = useWrittenRequest();
  const awaiting = commandAwaitingApproval ? commandRequests.findLast(({ status }) => status === 'pending') : undefined;
  const said = useMemo(() => feedOf(messages, commandRequests, awaiting), [messages, commandRequests, awaiting]);
  const items = useMemo(
    () => (isAnswering ? [...said, runningAnswer(messages.length)] : said),
    [said, isAnswering, messages],
  );
  const resolve = (isAllowed: boolean) => (id: string) => {
    if (id === awaiting?.id) onResolveCommand(isAllowed);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pictures may be dropped and pasted anywhere on it
    <div
      ref={chat}
      className={['agent-chat', isWriting && 'agent-chat--writing', attachments.isDragOver && 'agent-chat--dragover']
        .filter(Boolean)
        .join(' ')}
      onPaste={attachments.handlePaste}
      onDrop={attachments.handleDrop}
      onDragOver={attachments.handleDragOver}
      onDragLeave={attachments.handleDragLeave}
      onFocus={(event) => {
        if (event.target instanceof HTMLTextAreaElement) takeOver();
      }}
    >
      <div className="agent-chat__strip">{notices}</div>
      <AgentPanel
        className="agent-chat__panel"
        items={items}
        composerContext={
          <div className="agent-chat__context">
            {context}
            <FigmaSelection mode={mode} isRunning={isRunning} draft={text.trim()} onSend={onSend} />
            {FIGMA_LINK_PATTERN.test(text) && (
              <p className="agent-chat__figma-badge">
                <Icon icon={Frame} size="small" />
                Figma design detected — will extract design context automatically
              </p>
            )}
            <ImageAttachments images={attachments.images} onRemove={attachments.removeImage} />
            {activity !== null && (
              <div className="agent-chat__activity">
                <Badge variant="info">{activity}</Badge>
                <RunFigures />
              </div>
            )}
          </div>
        }
        placeholder="Ask for a change…"
        draft={text}
        onDraftChange={(text) => requestDraft.set({ text, place: 'panel' })}
        density="compact"
        {...(!isRunning && { onSend: () => onSend() })}
        onApproveCommand={resolve(true)}
        onRejectCommand={resolve(false)}
        autoApproveCommands={autoApproveCommands}
        onAutoApproveCommandsChange={onAutoApproveCommandsChange}
      />
    </div>
  );
}
AgentChat.displayName = 'AgentChat';

/** What is half written is the same in the bar below the stage. It shows where the designer last wrote. */
function useWrittenRequest() {
  const text = useStore(requestDraft, (now) => (now.place === 'panel' ? now.text : ''));
  const attachments = useDraftImages();
  return { text, attachments, takeOver: () => requestDraft.set({ place: 'panel' }) };
}

/** Under the id of the message that it becomes, so that its entry stays where it is. */
const runningAnswer = (place: number): AgentPanelItem => ({
  type: 'message',
  id: messageId(place),
  author: 'agent',
  content: <RunningAnswer />,
});

interface FigmaSelectionProps {
  mode: WorkMode;
  isRunning: boolean;
  draft: string;
  onSend: (request: WordedRequest) => void;
}

/** Has the agent work from what is selected in Figma, while the plugin there is connected. */
function FigmaSelection({ mode, isRunning, draft, onSend }: FigmaSelectionProps) {
  const plugin = useFigmaPluginStatus();
  if (!plugin?.connected) return null;
  const node = plugin.selection[0];
  const isChange = mode === 'iterate';
  const extra = draft && ' — your text goes along as extra context';
  return (
    <div className="agent-chat__tools">
      <Button
        variant="secondary"
        size="small"
        leadingIcon={<Icon icon={Frame} size="small" />}
        disabled={isRunning || !node}
        title={
          node
            ? `${isChange ? 'Match' : 'Build from'} "${node.name}"${extra}`
            : `Select a frame in Figma (${plugin.fileName ?? 'connected file'}) first`
        }
        onClick={() => {
          if (!node) return;
          const words = `${isChange ? 'Match' : 'Build'} my Figma selection “${node.name}”.${draft && ` ${draft}`}`;
          onSend({ text: figmaSelectionPrompt(mode, node.name, draft), words });
        }}
      >
        {node ? `${isChange ? 'Match' : 'Build'} Figma selection` : 'No Figma selection'}
      </Button>
    </div>
  );
}
