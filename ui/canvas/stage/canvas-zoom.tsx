/*
 * Turns a zoom factor into two step buttons and a menu, and hands each choice to onZoom without
 * keeping a zoom of its own. The buttons pass a factor from the step list. The menu works in
 * percent, so its choice is divided by 100, unless it is 'fit'.
 */
import './canvas-zoom.css';
import { Minus, Plus } from 'lucide-react';
import { Select } from '../../kit/kit.ts';
import { IconButton } from '../controls/icon-button.tsx';

/** Where the buttons stop, as the canvas's own keys do. */
const ZOOM_STEPS = [0.25, 0.33, 0.5, 0.67, 0.75, 1, 1.25, 1.5, 2, 3, 4];
const ZOOM_MENU_LEVELS = [25, 50, 75, 100, 150, 200, 300, 400];
/** A pinch stops anywhere, also right beside a step. */
const TOLERANCE = 0.001;

const TITLE =
  'Ctrl/⌘ + scroll or pinch to zoom, Space + drag to pan. Shift+0 is 100%, Shift+1 fits. In the canvas: + and − step, Shift+2 fits the inspected element';

export interface CanvasZoomProps {
  /** 1 is 100 %. */
  zoom: number;
  onZoom: (zoom: number | 'fit') => void;
}

export function CanvasZoom({ zoom, onZoom }: CanvasZoomProps) {
  // The nearest step below, by more than the tolerance: a zoom of 1.1 gives 1 here and 1.25 for
  // larger. At 0.25 nothing is found, which disables the button.
  const smaller = ZOOM_STEPS.findLast((step) => step < zoom - TOLERANCE);
  const larger = ZOOM_STEPS.find((step) => step > zoom + TOLERANCE);
  const percent = Math.round(zoom * 100);
  // The select needs an option that matches its value, so a percent that isn't in the menu is put
  // in front, unsorted: 0.67 gives 67, then 25, 50 and so on.
  const levels = ZOOM_MENU_LEVELS.includes(percent) ? ZOOM_MENU_LEVELS : [percent, ...ZOOM_MENU_LEVELS];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would lay out its buttons in its own way
    <div className="canvas-zoom" role="group" aria-label="Zoom" title={TITLE}>
      <IconButton
        icon={Minus}
        label="Zoom out"
        disabled={smaller === undefined}
        onClick={() => smaller !== undefined && onZoom(smaller)}
      />
      <span className="canvas-zoom__level">
        <span aria-hidden="true">{percent}%</span>
        <Select
          size="compact"
          className="canvas-zoom__select"
          aria-label={`Zoom level, ${percent}%`}
          value={percent}
          onChange={({ target }) => onZoom(target.value === 'fit' ? 'fit' : Number(target.value) / 100)}
        >
          <option value="fit">Fit (Shift+1)</option>
          {levels.map((level) => (
            <option key={level} value={level}>
              {level === 100 ? '100% (Shift+0)' : `${level}%`}
            </option>
          ))}
        </Select>
      </span>
      <IconButton
        icon={Plus}
        label="Zoom in"
        disabled={larger === undefined}
        onClick={() => larger !== undefined && onZoom(larger)}
      />
    </div>
  );
}
CanvasZoom.displayName = 'CanvasZoom';
