/** Has the agent change the component on the canvas. */
export type RequestChange = (request: string, run?: ChangeRun) => void;

/** What happens along with the agent's work. */
export interface ChangeRun {
  /** Whoever asks shows how the work stands: the conversation comes up only if it fails. */
  isQuiet?: boolean | undefined;
  /** Awaited before the agent starts. It never comes when the designer thinks better of it. */
  onStart?: () => void | Promise<void>;
  /** Hears whether it went well. */
  onEnd?: (wentWell: boolean) => void;
}
