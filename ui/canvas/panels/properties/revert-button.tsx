/*
 * Draws the icon button that takes back one change; it keeps no state and leaves the reverting to
 * `onRevert`, supplied by the row.
 */
import { Undo2 } from 'lucide-react';
import { Button, Icon } from '../../../kit/kit.ts';

interface ArgRevertButtonProps {
  name: string;
  onRevert: () => void;
}

export function ArgRevertButton({ name, onRevert }: ArgRevertButtonProps) {
  return (
    <Button
      className="arg-row__revert"
      variant="ghost"
      size="small"
      leadingIcon={<Icon icon={Undo2} />}
      title={`Put ${name} back to the story's value`}
      aria-label={`Revert ${name}`}
      onClick={onRevert}
    />
  );
}
