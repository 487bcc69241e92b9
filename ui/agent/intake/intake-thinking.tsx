/*
 * Draws a spinner above a title and a note while something is awaited; its status role lets screen
 * readers announce them without moving the focus.
 */
import { LoaderCircle } from 'lucide-react';
import { Icon } from '../../kit/kit.ts';

/** Says what the designer waits for. */
export function IntakeThinking({ title, note }: { title: string; note: string }) {
  return (
    <div className="intake__thinking" role="status">
      <Icon icon={LoaderCircle} className="intake__thinking-icon intake__spin" tone="primary" />
      <p className="intake__thinking-title">{title}</p>
      <p className="intake__thinking-note">{note}</p>
    </div>
  );
}
