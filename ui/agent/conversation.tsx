import './chat/agent-chat.css';
import { Frame } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import type { AttachedImage } from '../inspiration/attached-images.ts';
import { ImageAttachments } from '../inspiration/image-attachments.tsx';
import { useImageAttachments } from '../inspiration/use-image-attachments.ts';
import { AgentPanel, type AgentPanelItem, Button, Icon } from '../kit/kit.ts';
import { feedOf, messageId } from './chat/feed.tsx';
import {
  FIGMA_LINK_PATTERN,
  figmaSelectionPrompt,
  useFigmaPluginStatus,
  type WorkMode,
} from './chat/figma-selection.ts';
import { RunningAnswer } from './chat/running-answer.tsx';
import type { ChatMessage, CommandRequest } from './session/session-state.ts';

export { PlanProgress } from './chat/plan-progress.tsx';

export interface AgentChatProps {
  messages: readonly ChatMessage[];
  /** The agent is in the middle of its next message, which shows itself. */
  isAnswering?: boolean;
  commandRequests: readonly CommandRequest[];
  /** The newest request that is pending waits for its answer. */
  commandAwaitingApproval: boolean;
  /** By the composer: what the agent does now, or what a message is about. */
  contextLabel?: string | undefined;
  isRunning: boolean;
  mode: WorkMode;
  /** Above the conversation. */
  notices?: ReactNode;
  onSend: (text: string, images: AttachedImage[]) => void;
  onStop: () => void;
  onResolveCommand: (isAllowed: boolean) => void;
  autoApproveCommands: boolean;
  onAutoApproveCommandsChange: (autoApprove: boolean) => void;
}

/** What is half typed, by the beginning of its conversation: the designer may look something up on another page. */
const drafts = new WeakMap<ChatMessage, string>();

/** The conversation with the agent. */
export function AgentChat({
  messages,
  isAnswering = false,
  commandRequests,
  commandAwaitingApproval,
  contextLabel,
  isRunning,
  mode,
  notices,
  onSend,
  onStop,
  onResolveCommand,
  autoApproveCommands,
  onAutoApproveCommandsChange,
}: AgentChatProps) {
  const [first] = messages;
  const [draft, setDraft] = useState(() => (first && drafts.get(first)) ?? '');
  useEffect(() => {
    if (first) drafts.set(first, draft);
  }, [first, draft]);
  const attachments = useImageAttachments();
  const awaiting = commandAwaitingApproval ? commandRequests.findLast(({ status }) => status === 'pending') : undefined;
  const said = useMemo(() => feedOf(messages, commandRequests, awaiting), [messages, commandRequests, awaiting]);
  const items = useMemo(
    () => (isAnswering ? [...said, runningAnswer(messages.length)] : said),
    [said, isAnswering, messages],
  );

  const send = (text: string) => {
    if (isRunning) return;
    onSend(text, attachments.images);
    setDraft('');
    attachments.clearImages();
  };
  const resolve = (isAllowed: boolean) => (id: string) => {
    if (id === awaiting?.id) onResolveCommand(isAllowed);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pictures may be dropped and pasted anywhere on it
    <div
      className={`agent-chat ${attachments.isDragOver ? 'agent-chat--dragover' : ''}`.trim()}
      onPaste={attachments.handlePaste}
      onDrop={attachments.handleDrop}
      onDragOver={attachments.handleDragOver}
      onDragLeave={attachments.handleDragLeave}
    >
      <div className="agent-chat__strip">
        {notices}
        {FIGMA_LINK_PATTERN.test(draft) && (
          <p className="agent-chat__figma-badge">
            <Icon icon={Frame} size="small" />
            Figma design detected — will extract design context automatically
          </p>
        )}
        <ImageAttachments images={attachments.images} onRemove={attachments.removeImage} />
        <FigmaSelection mode={mode} isRunning={isRunning} draft={draft.trim()} onSend={send} />
      </div>
      <AgentPanel
        className="agent-chat__panel"
        items={items}
        contextLabel={contextLabel}
        draft={draft}
        onDraftChange={setDraft}
        status={isRunning ? 'sending' : 'idle'}
        density="compact"
        onSend={send}
        onStop={onStop}
        onApproveCommand={resolve(true)}
        onRejectCommand={resolve(false)}
        autoApproveCommands={autoApproveCommands}
        onAutoApproveCommandsChange={onAutoApproveCommandsChange}
      />
    </div>
  );
}
AgentChat.displayName = 'AgentChat';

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
  onSend: (text: string) => void;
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
        onClick={() => node && onSend(figmaSelectionPrompt(mode, node.name, draft))}
      >
        {node ? `${isChange ? 'Match' : 'Build'} Figma selection` : 'No Figma selection'}
      </Button>
    </div>
  );
}
