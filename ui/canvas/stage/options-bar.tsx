/*
 * Fills the options bar through a portal with what fits the current tool, the board and the
 * canvas. Two stores feed it: the bridge's state has the pointer mode, zoom, inspected element and
 * notes, and the view store has the board's settings, which BoardOptions also writes. The crumb
 * and the notes button bring their own separator and render nothing when they are empty, so no
 * lone separator is left behind.
 */
import './options-bar.css';
import {
  ExternalLink,
  MessageSquarePlus,
  MousePointer2,
  RotateCw,
  Rows3,
  SquareDashedMousePointer,
} from 'lucide-react';
import { createPortal } from 'react-dom';
import type { CanvasPointerMode } from '../../../common/canvas/protocol.ts';
import { counted } from '../../../common/text/counted.ts';
import { Button, Icon, type IconComponent, ToggleButton } from '../../kit/kit.ts';
import { type Store, useStore } from '../../store/store.ts';
import { useStudio } from '../../studio/studio-context.ts';
import { IconButton } from '../controls/icon-button.tsx';
import { isReady, selectedStory } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { readyNotes } from '../frame/notes.ts';
import { elementLabel } from '../panels/tokens/selector-labels.ts';
import { RendererToggle } from '../storybook/renderer-toggle.tsx';
import { CanvasZoom } from './canvas-zoom.tsx';
import { RailSelectMenu } from './rail-select-menu.tsx';
import type { StageView } from './stage-view.ts';
import type { BoardChoice } from './use-stories.ts';

/**
 * Keyed by the pointer mode's type, so a mode added there fails the type check until it has a
 * label and an icon here.
 */
const TOOLS: Record<CanvasPointerMode, { label: string; icon: IconComponent }> = {
  none: { label: 'Select', icon: MousePointer2 },
  inspect: { label: 'Inspect', icon: SquareDashedMousePointer },
  annotate: { label: 'Pin feedback', icon: MessageSquarePlus },
};

interface OptionsBarProps {
  /**
   * The portal's target. It is typed as non-null, so the parent needs the element before it can
   * render this bar.
   */
  bar: HTMLElement;
  bridge: CanvasBridge;
  view: Store<StageView>;
  board: BoardChoice;
  componentName: string;
  /** The note that is open beside its element. */
  quickFixId: string | null;
  storybookBaseUrl: string;
  onUseStorybook: () => void;
  onReload: () => void;
}

/** What belongs to the current tool and to the stage as a whole, in the studio's options bar. */
export function CanvasOptionsBar({
  bar,
  bridge,
  view,
  board,
  componentName,
  quickFixId,
  storybookBaseUrl,
  onUseStorybook,
  onReload,
}: OptionsBarProps) {
  const mode = useStore(bridge.state, (now) => now.pointerMode);
  const zoom = useStore(bridge.state, (now) => now.zoom);
  // Holds back the zoom control alone. The renderer toggle, the Storybook link and the reload
  // button stay while the canvas isn't ready.
  const hasCanvas = useStore(bridge.state, isReady);
  const isBoard = useStore(view, (now) => now.isBoard);
  const { label, icon } = TOOLS[mode];
  return createPortal(
    <>
      <span className="canvas-options__tool">
        <Icon icon={icon} size="small" />
        {label}
      </span>
      {mode === 'inspect' && <InspectedCrumb bridge={bridge} componentName={componentName} />}
      {mode === 'annotate' && <NotesToSend bridge={bridge} quickFixId={quickFixId} />}
      {isBoard && board.stories.length > 0 && <BoardOptions bridge={bridge} view={view} board={board} />}
      <span className="canvas-options__end" />
      {hasCanvas && <CanvasZoom zoom={zoom} onZoom={bridge.setZoom} />}
      <span className="canvas-options__renderer" data-priority="2">
        <Separator />
        <RendererToggle value="canvas" onChange={onUseStorybook} />
      </span>
      <IconButton
        icon={ExternalLink}
        label="Open the project's Storybook in the browser"
        href={storybookBaseUrl}
        target="_blank"
        rel="noreferrer"
      />
      <IconButton icon={RotateCw} label="Reload the canvas" onClick={onReload} />
    </>,
    bar,
  );
}

function InspectedCrumb({ bridge, componentName }: Pick<OptionsBarProps, 'bridge' | 'componentName'>) {
  // The inspect tool can be on with no element picked yet, and then there is no crumb.
  const inspected = useStore(bridge.state, (now) => now.inspected);
  if (!inspected) return null;
  const { path, tag, name } = inspected;
  return (
    <>
      <Separator />
      <span className="canvas-options__crumb" title={path}>
        {`${componentName} › `}
        <strong>{elementLabel(path, tag, name).label}</strong>
      </span>
    </>
  );
}

function NotesToSend({ bridge, quickFixId }: Pick<OptionsBarProps, 'bridge' | 'quickFixId'>) {
  // Can be absent, hence the optional call in onClick: without a studio the button does nothing.
  const studio = useStudio();
  // The open note's id goes along, so readyNotes can take it into account. The count is made
  // inside the selector, so the component works with a number and not with a list.
  const count = useStore(bridge.state, (now) => readyNotes(now.annotations, quickFixId).length);
  if (count === 0) return null;
  return (
    <>
      <Separator />
      <Button variant="secondary" size="small" onClick={() => studio?.openPanel('notes')}>
        {`${counted(count, 'note')} to send`}
      </Button>
    </>
  );
}

/**
 * The menu's values are strings, so an axis of null is shown as '' with the label “Every story”,
 * and choosing that turns '' back into null. Any other value is the arg itself: with the story
 * “Primary”, the arg size is labelled “Primary by size”. This is the same axis that the rail's
 * view menu sets.
 */
function BoardOptions({ bridge, view, board: { axes, axis } }: Pick<OptionsBarProps, 'bridge' | 'view' | 'board'>) {
  // Only used in the labels of the rows, where “Story” stands in while none is selected.
  const name = useStore(bridge.state, (now) => selectedStory(now)?.name ?? 'Story');
  const hasStates = useStore(view, (now) => now.hasStates);
  return (
    <>
      <Separator />
      <RailSelectMenu
        icon={Rows3}
        label="Rows"
        title="Lay out every story, or the selected story across the values of one of its args"
        showValue
        value={axis ?? ''}
        options={[
          { value: '', label: 'Every story' },
          ...axes.map((one) => ({ value: one, label: `${name} by ${one}` })),
        ]}
        onChange={(value) => view.set({ axis: value || null })}
      />
      <ToggleButton
        size="sm"
        pressed={hasStates}
        onPressedChange={(next) => view.set({ hasStates: next })}
        title="Add columns for hover, focus, pressed and disabled: forced, so they show without touching anything"
      >
        States
      </ToggleButton>
    </>
  );
}

const Separator = () => <span className="canvas-options__separator" />;
