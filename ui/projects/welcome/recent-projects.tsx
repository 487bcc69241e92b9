/*
 * Draws the list of recent projects, each row with a button that opens it and one that removes it.
 * The component keeps no state: the caller passes the entries and the path being opened, and gets
 * the clicked path back. A missing folder has its own icon and the word Missing in place of the
 * time, and cannot be opened.
 */
import './recent-projects.css';
import { Cloud, Folder, FolderX, X } from 'lucide-react';
import { useId } from 'react';
import type { RecentProjectView } from '../../../common/account/settings.ts';
import { Button, Icon, LinkOrButton, Spinner } from '../../kit/kit.ts';
import { recentTimeAgo } from './recent-time.ts';

export interface RecentProjectsProps {
  projects: readonly RecentProjectView[];
  /** The path that is being opened. */
  opening: string | null;
  /**
   * While one path is opening, the open buttons of all rows are disabled, so a second opening
   * cannot start from this list.
   */
  onOpen: (path: string) => void;
  /**
   * Stays available for missing projects and during an opening.
   */
  onRemove: (path: string) => void;
}

export function RecentProjects({ projects, opening, onOpen, onRemove }: RecentProjectsProps) {
  // Ties the section to its heading, which gives the region its accessible name.
  const id = useId();
  return (
    <section className="welcome__recents" aria-labelledby={id}>
      <h2 id={id} className="welcome__recents-title">
        Recent
      </h2>
      <ul className="welcome__recent-list">
        {projects.map(({ path, name, lastOpenedAt, cloudSlug, exists }) => (
          <li key={path} className={`welcome__recent ${exists ? '' : 'welcome__recent--missing'}`.trim()}>
            <LinkOrButton
              className="welcome__recent-open"
              title={path}
              disabled={!exists || opening !== null}
              onClick={() => onOpen(path)}
            >
              {opening === path ? (
                <Spinner size="small" />
              ) : (
                <Icon icon={exists ? (cloudSlug ? Cloud : Folder) : FolderX} tone="muted" />
              )}
              <span className="welcome__recent-names">
                <strong>{name}</strong>
                <span>{path}</span>
              </span>
              <span className="welcome__recent-time">{exists ? recentTimeAgo(lastOpenedAt) : 'Missing'}</span>
            </LinkOrButton>
            <Button
              className="welcome__recent-remove"
              variant="ghost"
              size="small"
              title="Remove from list"
              aria-label={`Remove ${name} from recent projects`}
              leadingIcon={<Icon icon={X} size="small" />}
              onClick={() => onRemove(path)}
            />
          </li>
        ))}
      </ul>
    </section>
  );
}
