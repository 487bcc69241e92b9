/*
 * Draws the frame around one panel: a header with the pin button and, in the dock, a close button,
 * above a body that borrows the panel's content. The content lives in an element owned by `hosts`,
 * which moves into the body on mount and back to the waiting area on unmount, so a panel can
 * change places without its content being rendered anew. The ids exported here let other code find
 * the frame and its pin button to move the focus.
 */
import './panel-frame.css';
import { Pin, X } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { Button, Heading, Icon } from '../../kit/kit.ts';
import { dockMode, type StudioSize } from '../layout/arrangement.ts';
import { STUDIO_PANELS, type StudioPanelId } from '../panels.ts';
import type { PanelHosts } from './panel-hosts.ts';

interface PanelFrameProps {
  id: StudioPanelId;
  hosts: PanelHosts;
  /** In the stored layout; a narrow studio shows pinned panels in its dock. */
  isPinned: boolean;
  isFlashed: boolean;
  /**
   * Affects only the tooltips of the two buttons here.
   */
  size: StudioSize;
  onTogglePin: () => void;
  /** Given in the dock. */
  onClose?: () => void;
}

export function PanelFrame({ id, hosts, isPinned, isFlashed, size, onTogglePin, onClose }: PanelFrameProps) {
  const { label } = STUDIO_PANELS[id];
  const frame = useRef<HTMLElement>(null);
  const headingId = `studio-panel-${id}`;
  useEffect(() => {
    // Several pinned panels may need more height than there is.
    if (isFlashed) frame.current?.scrollIntoView({ block: 'nearest' });
  }, [isFlashed]);
  return (
    <section
      ref={frame}
      id={panelFrameId(id)}
      tabIndex={-1}
      className={`studio-panel ${isFlashed ? 'studio-panel--flash' : ''}`.trim()}
      aria-labelledby={headingId}
    >
      <header className="studio-panel__header">
        <Heading id={headingId} level="h2" size="subsection" className="studio-panel__title">
          {label}
        </Heading>
        <Button
          className="studio-panel__action"
          variant="ghost"
          size="small"
          leadingIcon={<Icon icon={Pin} fill={isPinned ? 'currentColor' : 'none'} />}
          aria-pressed={isPinned}
          aria-label={isPinned ? `Unpin ${label}` : `Pin ${label} open`}
          title={pinTitle(isPinned, size)}
          id={pinButtonId(id)}
          onClick={onTogglePin}
        />
        {onClose && (
          <Button
            className="studio-panel__action"
            variant="ghost"
            size="small"
            leadingIcon={<Icon icon={X} />}
            aria-label={`Close ${label}`}
            title={dockMode(size) === 'float' ? 'Close (Esc)' : 'Fold the dock away'}
            onClick={onClose}
          />
        )}
      </header>
      <StudioPanelHost id={id} hosts={hosts} />
    </section>
  );
}

/**
 * The section with this id has a tabIndex of -1: scripts can focus it after opening a panel, while
 * the Tab key passes over it.
 */
export const panelFrameId = (id: StudioPanelId) => `studio-frame-${id}`;

/** The button has a successor wherever the panel goes, which takes over the focus. */
export const pinButtonId = (id: StudioPanelId) => `studio-pin-${id}`;

/**
 * In a narrow studio a pinned panel stands in the dock, so its tooltip has to explain where the
 * pin takes effect.
 */
function pinTitle(isPinned: boolean, size: StudioSize): string {
  if (!isPinned) return 'Pin open beside the canvas';
  return size === 'narrow'
    ? 'Pinned: it opens beside the canvas again when the window is wider. Click to unpin.'
    : 'Unpin: back to the panel rail';
}

/** Where a panel's content stands while its frame is on screen. */
function StudioPanelHost({ id, hosts }: Pick<PanelFrameProps, 'id' | 'hosts'>) {
  const body = useRef<HTMLDivElement>(null);
  // The content is in place before the paint. `show` returns the cleanup that sends the host back
  // to waiting; React runs cleanups before the new layout effects of the same commit, so an old
  // frame can't pull the host out of the frame that takes it over.
  useLayoutEffect(() => hosts.show(id, body.current as HTMLDivElement), [id, hosts]);
  return <div ref={body} className="studio-panel__body" />;
}
