import './app-status-bar.css';
import type { ReactNode } from 'react';

/** Filled by the studio, which may not be there; the bar always is. */
export const APP_STATUS_SLOT_ID = 'app-status-slot';

export interface AppStatusBarProps {
  children?: ReactNode;
  actions?: ReactNode;
}

export function AppStatusBar({ children, actions }: AppStatusBarProps) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: at the end of the page a footer is a landmark, which takes a name
    <footer className="app-status-bar" aria-label="App status and actions">
      <div className="app-status-bar__items">
        <div className="app-status-bar__slot" id={APP_STATUS_SLOT_ID} />
        {children}
      </div>
      <div className="app-status-bar__actions">{actions}</div>
    </footer>
  );
}
