/*
 * Draws the switch between the canvas and Storybook from a table of options; the caller holds the
 * value, and a choice only reports the new one.
 */
import { BookOpen, SquareDashedMousePointer } from 'lucide-react';
import { ToggleButton, ToggleButtonGroup } from '../../kit/kit.ts';

export type Renderer = 'canvas' | 'storybook';

/**
 * The values have to be those of Renderer: the group's value is cast to that type without a check,
 * so a new option needs a new member there as well.
 */
const RENDERER_OPTIONS = [
  {
    value: 'canvas',
    label: 'Canvas',
    title: "Corvalen's canvas, with inspecting, measuring and notes",
    icon: SquareDashedMousePointer,
  },
  {
    value: 'storybook',
    label: 'Storybook',
    title: "The project's own Storybook, for reference. Inspecting, measuring and notes stay in the Canvas.",
    icon: BookOpen,
  },
] as const;

/** What renders the component. */
export function RendererToggle({ value, onChange }: { value: Renderer; onChange: (value: Renderer) => void }) {
  return (
    <ToggleButtonGroup
      className="renderer-toggle"
      aria-label="Preview with"
      size="sm"
      value={value}
      onValueChange={(next) => onChange(next as Renderer)}
      collapseInactiveLabels={false}
    >
      {RENDERER_OPTIONS.map((option) => (
        <ToggleButton key={option.value} value={option.value} icon={option.icon} title={option.title}>
          {option.label}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  );
}
RendererToggle.displayName = 'RendererToggle';
