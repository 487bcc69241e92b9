/*
 * Draws a small ghost button led by an icon and named by its label.
 */
import './canvas-button.css';
import { Button, type ButtonProps, Icon, type IconComponent } from '../../kit/kit.ts';

interface IconButtonProps extends Omit<ButtonProps, 'variant' | 'size' | 'leadingIcon' | 'className'> {
  icon: IconComponent;
  label: string;
}

export function IconButton({ icon, label, ...rest }: IconButtonProps) {
  // Passed props may replace the title, but not the class, variant, size, icon or aria-label,
  // which come after them.
  return (
    <Button
      title={label}
      {...rest}
      className="canvas-button"
      variant="ghost"
      size="small"
      leadingIcon={<Icon icon={icon} />}
      aria-label={label}
    />
  );
}
