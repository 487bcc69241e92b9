/*
 * Puts the canvas's buttons and menus into the rail's element through a portal. The tools here
 * keep no state of their own: board, rows and width are read from the view store and set there,
 * while pointer mode, backdrop, globals and play function go through the bridge. The project's
 * toolbar is split between two components: ThemeTool makes a swap button for the theme, and
 * GlobalMenus makes a menu for each other entry.
 */
import {
  Contrast,
  Globe,
  LayoutGrid,
  MessageSquarePlus,
  MousePointer2,
  MoveHorizontal,
  Palette,
  Play,
  SquareDashedMousePointer,
} from 'lucide-react';
import { createPortal } from 'react-dom';
import type { CanvasBackdrop, CanvasToolbarGlobal } from '../../../common/canvas/protocol.ts';
import { type Store, useStore } from '../../store/store.ts';
import { RailButton, RailSeparator } from '../../studio/rail.tsx';
import { isReady, selectedStory } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { otherTheme, themeGlobal, themeScheme } from '../frame/theme-global.ts';
import { RailSelectMenu } from './rail-select-menu.tsx';
import { STAGE_WIDTHS, type StageView } from './stage-view.ts';
import { ThemeSwapChip } from './theme-swap-chip.tsx';
import type { BoardChoice } from './use-stories.ts';

/**
 * BackdropMenu compares with 'default' to tell whether a backdrop is set, so that value can't be
 * renamed here alone.
 */
const BACKDROPS: { value: CanvasBackdrop; label: string }[] = [
  { value: 'default', label: 'As styled' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
  { value: 'checker', label: 'Transparent' },
];

interface ToolRailProps {
  /**
   * The portal's target, which has to exist before the tools are rendered.
   */
  rail: HTMLElement;
  bridge: CanvasBridge;
  view: Store<StageView>;
  board: BoardChoice;
}

/** The canvas's tools, in the studio's rail. */
export function CanvasToolRail({ rail, bridge, view, board }: ToolRailProps) {
  return createPortal(
    <>
      <PointerTools bridge={bridge} />
      <RailSeparator />
      {board.stories.length > 0 && <ViewMenu bridge={bridge} view={view} board={board} />}
      <WidthMenu view={view} />
      <BackdropMenu bridge={bridge} />
      <GlobalMenus bridge={bridge} />
      <PlayTool bridge={bridge} />
      <ThemeTool bridge={bridge} />
    </>,
    rail,
  );
}

function PointerTools({ bridge }: Pick<ToolRailProps, 'bridge'>) {
  const mode = useStore(bridge.state, (now) => now.pointerMode);
  // Inspecting and pinning need a ready canvas with a selected story. The Select button doesn't
  // depend on this, so a pointer mode can still be left when the story goes away.
  const canPick = useStore(bridge.state, (now) => isReady(now) && selectedStory(now) !== null);
  return (
    <>
      <RailButton
        icon={MousePointer2}
        pressed={mode === 'none'}
        aria-label="Select"
        aria-keyshortcuts="V"
        title="Select (V). Use the story as it is: click, type, hover"
        onClick={bridge.exitPointerMode}
      />
      <RailButton
        icon={SquareDashedMousePointer}
        pressed={mode === 'inspect'}
        aria-label="Inspect"
        aria-keyshortcuts="I"
        title="Inspect (I). Click an element to see its tokens, size, padding and margin; hover another to measure the distance. Any time: hold Alt to measure, Alt+Shift for padding and gaps"
        disabled={!canPick}
        onClick={() => bridge.togglePointerMode('inspect')}
      />
      <RailButton
        icon={MessageSquarePlus}
        pressed={mode === 'annotate'}
        aria-label="Pin feedback"
        aria-keyshortcuts="C"
        title="Pin feedback (C). Click an element and say what should change: Enter fixes it now, or keep notes and send them together"
        disabled={!canPick}
        onClick={() => bridge.togglePointerMode('annotate')}
      />
    </>
  );
}

function ViewMenu({ bridge, view, board: { axes, axis } }: Pick<ToolRailProps, 'bridge' | 'view' | 'board'>) {
  const isBoard = useStore(view, (now) => now.isBoard);
  const name = useStore(bridge.state, (now) => selectedStory(now)?.name ?? 'Story');
  // One string carries both the view and the axis. 'story' turns the board off and sends no axis,
  // 'board' asks for every story with an axis of null, and 'axis:size' is cut after its
  // five-character prefix to give 'size'. The prefix also keeps an arg that is itself named board
  // or story apart from the two fixed choices.
  const choose = (value: string) => {
    if (value === 'story') view.set({ isBoard: false });
    else view.set({ isBoard: true, axis: value === 'board' ? null : value.slice('axis:'.length) });
  };
  return (
    <RailSelectMenu
      variant="rail"
      toolId="view"
      shortcut="B"
      icon={LayoutGrid}
      label="View"
      title="View: one story, or a board of them"
      active={isBoard}
      value={isBoard ? (axis === null ? 'board' : `axis:${axis}`) : 'story'}
      options={[
        { value: 'story', label: 'Single story' },
        { value: 'board', label: 'Board · every story' },
        ...axes.map((one) => ({ value: `axis:${one}`, label: `Board · ${name} by ${one}` })),
      ]}
      onChange={choose}
    />
  );
}

/**
 * A width other than 'fill' marks the button as active, so a narrowed stage can be told from the
 * rail. The options come from STAGE_WIDTHS, which also defines the type of the width, and that is
 * why the cast in onChange holds.
 */
function WidthMenu({ view }: Pick<ToolRailProps, 'view'>) {
  const width = useStore(view, (now) => now.width);
  return (
    <RailSelectMenu
      variant="rail"
      toolId="width"
      shortcut="W"
      icon={MoveHorizontal}
      label="Stage width"
      active={width !== 'fill'}
      value={width}
      options={STAGE_WIDTHS}
      onChange={(value) => view.set({ width: value as StageView['width'] })}
    />
  );
}

/**
 * Unlike the width, the backdrop is part of the bridge's state, so a choice goes to the bridge and
 * not to the view. The cast holds because the options are BACKDROPS, whose values are typed.
 */
function BackdropMenu({ bridge }: Pick<ToolRailProps, 'bridge'>) {
  const backdrop = useStore(bridge.state, (now) => now.backdrop);
  return (
    <RailSelectMenu
      variant="rail"
      toolId="backdrop"
      shortcut="K"
      icon={Contrast}
      label="Backdrop"
      active={backdrop !== 'default'}
      value={backdrop}
      options={BACKDROPS}
      onChange={(value) => bridge.setBackdrop(value as CanvasBackdrop)}
    />
  );
}

/** What the project's Storybook has in its toolbar. A switch of the theme has a button of its own. */
function GlobalMenus({ bridge }: Pick<ToolRailProps, 'bridge'>) {
  const toolbar = useStore(bridge.state, (now) => now.toolbar);
  const globals = useStore(bridge.state, (now) => now.globals);
  // A menu is marked as active when its global has a value that differs from the initial one: if
  // that is 'en', then 'de' marks it, while 'en' or an empty value doesn't.
  const initial = useStore(bridge.state, (now) => now.initialGlobals);
  // The filter below compares by identity, so this must be the very entry from the toolbar. A copy
  // would leave the theme with a menu beside its swap button.
  const theme = themeGlobal(toolbar);
  return toolbar
    .filter((one) => one !== theme)
    .map(({ name, title, items }) => (
      <RailSelectMenu
        key={name}
        variant="rail"
        icon={isLook(`${name} ${title}`) ? Palette : Globe}
        label={title}
        active={!!globals[name] && globals[name] !== initial[name]}
        value={globals[name] ?? ''}
        options={items.map((item) => ({ value: item.value, label: item.title }))}
        onChange={(value) => bridge.setGlobal(name, value)}
      />
    ));
}

/**
 * Decides between two icons and nothing else. It searches the name and title together, in either
 * case, and matches inside words too: “Colour” and “color” fit, and so does “Model”, through
 * “mode”.
 */
const isLook = (text: string) => /theme|mode|brand|colou?r|scheme/i.test(text);

function PlayTool({ bridge }: Pick<ToolRailProps, 'bridge'>) {
  // No selected story counts as one without a play function. The separator is rendered along with
  // the button, so both go together.
  const hasPlay = useStore(bridge.state, (now) => selectedStory(now)?.hasPlay ?? false);
  const isRunning = useStore(bridge.state, (now) => now.play.running);
  if (!hasPlay) return null;
  return (
    <>
      <RailSeparator />
      <RailButton
        icon={Play}
        aria-label="Run the play function"
        aria-keyshortcuts="P"
        title="Play (P). Run this story's play function: it simulates the interaction the story describes"
        loading={isRunning}
        onClick={bridge.runPlay}
      />
    </>
  );
}

function ThemeTool({ bridge }: Pick<ToolRailProps, 'bridge'>) {
  // Looks for the same entry that GlobalMenus leaves out. Both must use themeGlobal, or a theme
  // could show up twice or not at all. Without a theme entry, nothing is rendered.
  const theme = themeGlobal(useStore(bridge.state, (now) => now.toolbar));
  const globals = useStore(bridge.state, (now) => now.globals);
  return theme && <ThemeSwap theme={theme} globals={globals} onSwap={(value) => bridge.setGlobal(theme.name, value)} />;
}

interface ThemeSwapProps {
  theme: CanvasToolbarGlobal;
  globals: Record<string, string>;
  onSwap: (value: string) => void;
}

/**
 * Works out both the shown scheme and the next value from the globals it is given. A click only
 * reports the value from otherTheme, and the chip turns once new globals come in.
 */
function ThemeSwap({ theme, globals, onSwap }: ThemeSwapProps) {
  const scheme = themeScheme(theme, globals);
  return (
    <ThemeSwapChip
      scheme={scheme}
      aria-label={`${theme.title}: ${scheme}. Swap`}
      aria-keyshortcuts="X"
      title={`${theme.title}: click to swap light and dark (X)`}
      onClick={() => onSwap(otherTheme(theme, globals))}
    />
  );
}
