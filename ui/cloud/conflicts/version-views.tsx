/*
 * Shows a toggle for each side and, below, the version that is switched on. Which one that is lies
 * with the parent: a press only reports the wish through `onShow`, and the view changes when
 * `shown` does. Preview then decides between a loading note, a failure note and the version
 * itself.
 */
import './version-views.css';
import { Eye } from 'lucide-react';
import type { ComparedFile, FileSide } from '../../../common/sync/components.ts';
import { ToggleButton } from '../../kit/kit.ts';
import { VersionPreview } from './version-preview.tsx';

interface VersionViewsProps {
  /** Null until they are there. */
  files: readonly ComparedFile[] | null;
  /**
   * Null while neither is open; pressing the open side's toggle again leads back to it.
   */
  shown: FileSide | null;
  onShow: (side: FileSide | null) => void;
  labels: Record<FileSide, string>;
  disabled?: boolean;
}

/** Both versions of a unit, to look at one after the other. */
export function VersionViews({ files, shown, onShow, labels, disabled = false }: VersionViewsProps) {
  return (
    <>
      <div className="version-views">
        {(['theirs', 'mine'] as const).map((side) => (
          <ToggleButton
            key={side}
            size="sm"
            icon={Eye}
            pressed={shown === side}
            disabled={disabled}
            onPressedChange={(isPressed) => onShow(isPressed ? side : null)}
          >
            {labels[side]}
          </ToggleButton>
        ))}
      </div>
      {shown && <Preview files={files} side={shown} />}
    </>
  );
}

function Preview({ files, side }: { files: readonly ComparedFile[] | null; side: FileSide }) {
  if (!files) return <p className="version-views__note">Loading…</p>;
  // One file on this side is enough to show the version. If it has none, or the list is empty, it
  // counts as not loaded.
  if (files.some((file) => file[side] !== null)) return <VersionPreview files={files} side={side} />;
  return <p className="version-views__note">Couldn't load {side === 'theirs' ? 'their' : 'your'} version.</p>;
}
