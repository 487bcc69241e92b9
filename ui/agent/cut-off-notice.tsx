/*
 * Tells the designer that the agent's last answer was cut off, and why. If it can be continued, a
 * button sends the request to go on.
 */
import './checks/error-notice.css';
import { Button } from '../kit/kit.ts';
import { requestChange } from './request-change.ts';
import type { CutOff } from './session/cut-off.ts';

/**
 * The agent gets this full instruction, while "Go on." is passed beside it as the short wording.
 */
const GO_ON = 'Your last answer was cut off. Go on exactly where it stopped, without repeating any of it.';

/** Half an answer looks whole otherwise. */
export function CutOffNotice({ cutOff: { headline, hint, goesOn } }: { cutOff: CutOff }) {
  return (
    <div className="error-notice error-notice--fixing" role="status">
      <p className="error-notice__headline">{headline}</p>
      <p className="error-notice__hint">{hint}</p>
      {goesOn && (
        <div>
          <Button size="small" variant="secondary" onClick={() => requestChange(GO_ON, 'Go on.')}>
            Go on
          </Button>
        </div>
      )}
    </div>
  );
}
CutOffNotice.displayName = 'CutOffNotice';
