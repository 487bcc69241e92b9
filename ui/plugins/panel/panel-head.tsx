import './panel-head.css';
import { Archive, RefreshCw, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, Icon } from '../../kit/kit.ts';

export interface PanelHeadProps {
  isInstalling: boolean;
  /** What the button says meanwhile. */
  installingText: string;
  onInstall: () => void;
  isLoading: boolean;
  rescanHint: string;
  onRescan: () => void;
  /** How things get here. */
  children: ReactNode;
}

/** The two ways in, for plugins and for skills: an archive, and the folder itself. */
export function PanelHead(props: PanelHeadProps) {
  const { isInstalling, installingText, onInstall, isLoading, rescanHint, onRescan, children } = props;
  return (
    <div className="panel-head">
      {children}
      <div className="settings-page__actions">
        <Button size="small" leadingIcon={<Icon icon={Archive} />} loading={isInstalling} onClick={onInstall}>
          {isInstalling ? installingText : 'Install .zip'}
        </Button>
        <Button
          variant="secondary"
          size="small"
          title={rescanHint}
          leadingIcon={<Icon icon={RefreshCw} />}
          loading={isLoading}
          onClick={onRescan}
        >
          Rescan
        </Button>
      </div>
    </div>
  );
}

/** What came of the last action. It stays in sight, wherever in a long panel the action was. */
export function PanelMessages({ success, error, onClose }: { success: string; error: string; onClose: () => void }) {
  if (!success && !error) return null;
  return (
    <div className="panel-messages">
      <div>
        {success && (
          <p className="settings-page__success" role="status">
            {success}
          </p>
        )}
        {error && (
          <p className="settings-page__error panel-messages__error" role="alert">
            {error}
          </p>
        )}
      </div>
      <Button className="panel-messages__close" variant="ghost" size="small" aria-label="Dismiss" onClick={onClose}>
        <Icon icon={X} size="small" />
      </Button>
    </div>
  );
}
