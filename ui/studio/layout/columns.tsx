/*
 * Draws the studio's two columns of panels, the pinned ones and the dock, from an arrangement
 * worked out beforehand. Each column renders nothing when it has no panel. A resize handle passes
 * the new width to the studio model, while the width drawn is the bounded one in `arrangement`.
 */
import { PanelFrame, pinButtonId } from '../panels/panel-frame.tsx';
import type { PanelHosts } from '../panels/panel-hosts.ts';
import type { StudioPanelId } from '../panels.ts';
import { type Arrangement, widestPanel } from './arrangement.ts';
import { handOnFocus } from './hand-on-focus.ts';
import { ResizeHandle } from './resize-handle.tsx';
import type { StudioModel, StudioState } from './studio-model.ts';

interface ColumnProps {
  studio: StudioModel;
  state: StudioState;
  arrangement: Arrangement;
  hosts: PanelHosts;
  onDragChange: (isDragging: boolean) => void;
}

export function PinnedColumn({ studio, state, arrangement, hosts, onDragChange }: ColumnProps) {
  const { pinned, pinnedWidth, room } = arrangement;
  // Also the case in a narrow studio, where `arrange` leaves the pinned column empty whatever the
  // layout holds.
  if (pinned.length === 0) return null;
  return (
    <section className="studio__pinned" aria-label="Pinned panels">
      <div className="studio__pinned-panels">
        {pinned.map((id) => (
          <PanelFrame key={id} {...frameProps(id, studio, state)} hosts={hosts} />
        ))}
      </div>
      <ResizeHandle
        label="Resize pinned panels"
        edge="right"
        width={pinnedWidth}
        widest={widestPanel(room.pinned)}
        onResize={studio.setPinnedWidth}
        onReset={() => studio.resetWidth('pinnedWidth')}
        onDragChange={onDragChange}
      />
    </section>
  );
}

export function Dock({
  studio,
  state,
  arrangement,
  hosts,
  onDragChange,
  onClose,
}: ColumnProps & { onClose: () => void }) {
  // The dock's room is what the pinned column leaves. In a studio 1400 wide with 300 pinned it is
  // 1100, and the widest dock is round(1100 / 3) = 367.
  const { docked, dockWidth, room } = arrangement;
  if (docked === null) return null;
  return (
    <section className="studio__dock" aria-label="Panel">
      <ResizeHandle
        label="Resize the panel"
        edge="left"
        width={dockWidth}
        widest={widestPanel(room.dock)}
        onResize={studio.setDockWidth}
        onReset={() => studio.resetWidth('dockWidth')}
        onDragChange={onDragChange}
      />
      <PanelFrame key={docked} {...frameProps(docked, studio, state)} hosts={hosts} onClose={onClose} />
    </section>
  );
}

function frameProps(id: StudioPanelId, studio: StudioModel, { layout, flashed, size }: StudioState) {
  return {
    id,
    isPinned: layout.pinned.includes(id),
    isFlashed: flashed === id,
    size,
    // Pinning moves the panel into the other column, where its frame and pin button are new
    // elements, so the button is named by id and not by the element that was pressed.
    onTogglePin: () => handOnFocus(() => studio.togglePin(id), pinButtonId(id)),
  };
}
