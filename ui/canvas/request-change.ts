/** Has the agent change the component on the canvas. */
export type RequestChange = (request: string, run?: ChangeRun) => void;

/** What happens along with the agent's work. */
export interface ChangeRun {
  /** What the designer has said, for the project's history. */
  words?: string;
  /** Whoever asks shows how the work stands: the canvas stays as it is, and the conversation comes up only if it fails. */
  isQuiet?: boolean | undefined;
  /** The agent may begin, which can be later or never: the designer may be asked something first. With false it doesn't. */
  onStart?: () => unknown;
  /** Awaited before the model is asked, with the agent at work already. */
  prepare?: () => Promise<unknown>;
  /** Hears whether it went well. */
  onEnd?: (wentWell: boolean) => void;
}
