import { createStore } from '../../store/store.ts';

export interface PullRequestText {
  title: string;
  body: string;
}

/** What the designer has typed and git hasn't got yet. It outlives the panel, which closes on any press beside it. */
export const drafts = createStore<{
  commitMessage: string;
  /** By branch; only where the proposal was changed. */
  pullRequests: Readonly<Record<string, PullRequestText>>;
}>({ commitMessage: '', pullRequests: {} });

export function keepPullRequest(branch: string, text: PullRequestText): void {
  drafts.set({ pullRequests: { ...drafts.get().pullRequests, [branch]: text } });
}

export function dropPullRequest(branch: string): void {
  const { [branch]: _, ...pullRequests } = drafts.get().pullRequests;
  drafts.set({ pullRequests });
}
