import './token-sketch.css';
import type { TokenStart } from '../wizard/wizard-choices.ts';

const SWATCHES = ['first', 'second', 'third', 'fourth', 'fifth', 'sixth'];

/** A row of colours as a design system starts with them: matched to a look, neutral, or still to be filled. */
export function TokenSketch({ start }: { start: TokenStart }) {
  return (
    <span className={`token-sketch token-sketch--${start}`} aria-hidden="true">
      {SWATCHES.map((name) => (
        <span key={name} />
      ))}
    </span>
  );
}
