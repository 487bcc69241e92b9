import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { AgentPlatformProfile } from '../prompts/platform-profile.ts';
import type { ChatMessage } from './session-state.ts';

/** What a run needs to know of the studio around it, and whom it tells. */
export interface AgentSessionOptions {
  /** Without the skills: each run reads those itself. */
  platform?: AgentPlatformProfile;
  tokenLayers?: readonly string[];
  recorder?: AgentRunRecorder;
  /** Files of the library were written, also by a run that was stopped. */
  onFilesWritten?(): void;
  onTokensChanged?(): void;
  onGitChanged?(): void;
  /** With one line on what the run has done. */
  onAgentComplete?(summary: string): void;
}

/** Writes runs down, in the work order that they belong to. */
export interface AgentRunRecorder {
  onUserTurn?(turn: { text: string; imageCount?: number }): void;
  onAgentEvent?(event: AgentEvent): void;
  onChatMessage?(message: ChatMessage): void;
  onQuestionnaire?(step: 'presented' | 'answered' | 'skipped', fieldCount?: number): void;
}
