/*
 * Draws a name and a detail in one line, with a slash between them only when both are there; an
 * empty string counts as missing.
 */
import './pane-title.css';

export interface PaneTitleProps {
  name?: string;
  detail?: string;
}

export function PaneTitle({ name, detail }: PaneTitleProps) {
  return (
    <div className="pane-title">
      {name && <span className="pane-title__name">{name}</span>}
      {name && detail && (
        <span className="pane-title__sep" aria-hidden="true">
          /
        </span>
      )}
      {detail && <span className="pane-title__detail">{detail}</span>}
    </div>
  );
}
PaneTitle.displayName = 'PaneTitle';
