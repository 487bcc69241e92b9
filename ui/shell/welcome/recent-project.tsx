/*
 * Shows one entry of the recent projects: a button that opens it, or, when its folder is gone, a
 * row that offers only to remove it from the list.
 */
import { Cloud, Folder, FolderX } from 'lucide-react';
import type { RecentProjectView } from '../../../common/settings.ts';
import { removeRecentProject } from '../../bridge/settings.ts';
import { Button, Icon, Spinner } from '../../kit/kit.ts';
import { refreshSettings } from '../flows/settings.ts';

export interface RecentProjectProps {
  entry: RecentProjectView;
  /** The path that is being opened. */
  opening: string | null;
  /**
   * Called with the entry's path, which the owner is expected to hand back as `opening` while the
   * work lasts.
   */
  onOpen: (path: string) => void;
}

export function RecentProject({ entry: { path, name, exists, cloudSlug }, opening, onOpen }: RecentProjectProps) {
  const names = (
    <span className="welcome-gate__names">
      <strong>{name}</strong>
      <span>{exists ? path : `The folder is no longer at ${path}`}</span>
    </span>
  );
  if (!exists) {
    // The list is read again only after the removal succeeded. If that fails, the entry simply
    // stays.
    const forget = () => removeRecentProject(path).then(refreshSettings, () => {});
    return (
      <div className="welcome-gate__project welcome-gate__project--missing">
        <Icon icon={FolderX} />
        {names}
        <Button variant="ghost" size="small" aria-label={`Remove ${name} from the list`} onClick={forget}>
          Remove
        </Button>
      </div>
    );
  }
  // Any path being opened disables this button, but the spinner shows only on the entry whose own
  // path it is.
  return (
    <button
      type="button"
      className="welcome-gate__project"
      title={path}
      disabled={opening !== null}
      onClick={() => onOpen(path)}
    >
      {opening === path ? <Spinner size="small" /> : <Icon icon={cloudSlug ? Cloud : Folder} />}
      {names}
    </button>
  );
}
