/*
 * Renders one entry of the project menu as an icon beside a label, with the path below it if there
 * is one. A path also adds the `project` modifier to the class, which sets projects apart from
 * commands.
 */
import './project-menu-item.css';
import { SwatchBook } from 'lucide-react';
import { memberClass } from '../foundation/class-names.ts';
import { LinkOrButton, type LinkOrButtonProps } from '../foundation/link-or-button.tsx';
import { Icon, type IconComponent } from '../icon/icon.tsx';

export const ProjectIcon = SwatchBook;

export interface ProjectMenuItemProps extends Omit<LinkOrButtonProps, 'href'> {
  /** Marks the entry as a project. */
  path?: string;
  /**
   * Commands bring their own; entries without one show `ProjectIcon`.
   */
  icon?: IconComponent;
  /**
   * Only `lg` enlarges the icon to medium; `sm` and `md` both use the small one.
   */
  size?: 'sm' | 'md' | 'lg';
  inverted?: boolean;
}

export function ProjectMenuItem({
  path,
  icon = ProjectIcon,
  size = 'md',
  inverted = false,
  className,
  children,
  ...rest
}: ProjectMenuItemProps) {
  return (
    <LinkOrButton
      {...rest}
      className={memberClass('project-menu-item', [size, inverted && 'inverted', path && 'project'], className)}
    >
      <Icon icon={icon} size={size === 'lg' ? 'medium' : 'small'} className="project-menu-item__icon" />
      <span className="project-menu-item__copy">
        <span className="project-menu-item__label">{children}</span>
        {path && (
          <span className="project-menu-item__path" title={path}>
            {path}
          </span>
        )}
      </span>
    </LinkOrButton>
  );
}
ProjectMenuItem.displayName = 'ProjectMenuItem';
