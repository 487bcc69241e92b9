import { createStore } from '../store/store.ts';

/** The component or recipe that the studio works on. */
export interface Artifact {
  artifactKind: 'component' | 'recipe';
  /** Empty when there is nothing in hand. */
  componentName: string;
  component: { tsx: string; css: string; stories: string } | null;
  spec: string;
  /** It is on disk. */
  componentWritten: boolean;
}

export const NOTHING_IN_HAND: Artifact = {
  artifactKind: 'component',
  componentName: '',
  component: null,
  spec: '',
  componentWritten: false,
};

/** The artifact in hand. What the agent does with it, and what was said about it, is `agentRun` in `ui/agent/run.ts`. */
export const artifact = createStore(NOTHING_IN_HAND);
