/*
 * Draws the tool rail with disabled placeholder buttons and hands its element up, so that the
 * canvas can put its own tools there.
 */
import {
  Contrast,
  LayoutGrid,
  MessageSquarePlus,
  MousePointer2,
  MoveHorizontal,
  SquareDashedMousePointer,
} from 'lucide-react';
import { Fragment } from 'react';
import { Rail, RailButton, RailSeparator } from '../rail.tsx';

/** Stand in for the canvas's own tools until it puts them into the rail. */
export const RAIL_TOOLS = [
  { label: 'Select', icon: MousePointer2 },
  { label: 'Inspect', icon: SquareDashedMousePointer },
  { label: 'Pin feedback', icon: MessageSquarePlus },
  { label: 'View', icon: LayoutGrid, startsGroup: true },
  { label: 'Stage width', icon: MoveHorizontal },
  { label: 'Backdrop', icon: Contrast },
];

/**
 * `onElement` gets the rail's element on mount and null when it goes, and both again whenever the
 * function itself changes, so pass a stable one such as a state setter. The arrow keys skip the
 * placeholders because they are disabled.
 */
export function ToolRail({ onElement }: { onElement: (element: HTMLElement | null) => void }) {
  return (
    <Rail className="studio__tool-rail" aria-label="Tools" data-tour="tool-rail" onElement={onElement}>
      <div className="studio-rail__stand-ins">
        {RAIL_TOOLS.map(({ label, icon, startsGroup }) => (
          <Fragment key={label}>
            {startsGroup && <RailSeparator />}
            <RailButton icon={icon} aria-label={label} title={`${label}: open a component to use it`} disabled />
          </Fragment>
        ))}
      </div>
    </Rail>
  );
}
