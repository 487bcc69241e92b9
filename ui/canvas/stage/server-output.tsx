/*
 * Folds the end of the log into a disclosure, cut to the last 40 lines, and renders nothing for an
 * empty log.
 */
import '../states/preview-state.css';
import './server-output.css';

const SHOWN_LINES = 40;

/** The newest lines of the canvas server. */
export function ServerOutput({ lines, isOpen = false }: { lines: string[]; isOpen?: boolean }) {
  if (lines.length === 0) return null;
  return (
    <details className="server-output" open={isOpen}>
      <summary>Server output</summary>
      <pre className="preview-state__output">{lines.slice(-SHOWN_LINES).join('\n')}</pre>
    </details>
  );
}
