/*
 * Shows a person's image, or the initials of the name when the image is absent or fails to load,
 * or a plain icon when the name gives none.
 */
import './avatar.css';
import { UserRound } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { initialsOf } from './initials.ts';

export interface AvatarProps extends Omit<ComponentProps<'span'>, 'children'> {
  src?: string | undefined;
  /**
   * Names the avatar in each of its forms. Without it the avatar is treated as decoration.
   */
  alt?: string | undefined;
  /** Gives the initials that stand in for a missing image. */
  name?: string | undefined;
  size?: 'small' | 'medium' | 'large' | 'extra-large';
  inverted?: boolean;
}

export function Avatar({ src, alt, name = '', size = 'medium', inverted = false, className, ...rest }: AvatarProps) {
  // The failure is stored with the `src` it belongs to, so it can't count against another image.
  const [load, setLoad] = useState({ src, failed: false });
  // Setting state during render makes React render again at once, before the old fallback reaches
  // the screen. The comparison ends the loop, as the next pass finds both equal.
  if (load.src !== src) setLoad({ src, failed: false });
  const showsImage = Boolean(src) && !load.failed;
  const initials = initialsOf(name);
  // Used only without an image, since an `img` carries `alt` itself and a second name around it
  // would be read twice.
  const naming = alt ? { role: 'img', 'aria-label': alt } : { 'aria-hidden': true };
  return (
    <span
      {...rest}
      {...(!showsImage && naming)}
      className={memberClass('avatar', [size, inverted && 'inverted'], className)}
    >
      {showsImage ? (
        <img className="avatar__image" src={src} alt={alt ?? ''} onError={() => setLoad({ src, failed: true })} />
      ) : initials ? (
        <span className="avatar__initials" aria-hidden="true">
          {initials}
        </span>
      ) : (
        <UserRound className="avatar__icon" aria-hidden="true" />
      )}
    </span>
  );
}
Avatar.displayName = 'Avatar';
