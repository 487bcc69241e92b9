import './theme-swap-chip.css';
import { Button, type ButtonProps } from '../../kit/kit.ts';

interface ThemeSwapChipProps extends ButtonProps {
  /** The one that the stories have now. */
  scheme: 'light' | 'dark';
}

/** Two chips, the current scheme's in front. */
export function ThemeSwapChip({ scheme, ...rest }: ThemeSwapChipProps) {
  const artwork = <span className={`theme-swap-chip__artwork theme-swap-chip__artwork--${scheme}`} />;
  return (
    <Button
      {...rest}
      className="studio-rail__button theme-swap-chip"
      variant="ghost"
      size="small"
      leadingIcon={artwork}
    />
  );
}
