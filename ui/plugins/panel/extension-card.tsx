/*
 * Lays out the common card of an installed extension: title, version and state badge, then the
 * actions and the switch, with details below. It holds no state, so the switch shows what the
 * caller passes in.
 */
import './extension-card.css';
import type { ReactNode } from 'react';
import { Badge, type BadgeVariant, Card, Toggle } from '../../kit/kit.ts';

export interface ExtensionCardProps {
  name: string;
  version?: string | undefined;
  state?: { variant: BadgeVariant; text: string } | null;
  /** Before the name. */
  icon?: ReactNode;
  /** Before the switch. */
  actions?: ReactNode;
  isOn: boolean;
  /**
   * Locks the switch, so no second change can be asked for while one is under way.
   */
  isBusy: boolean;
  /**
   * Gets the state that the user wants. The switch follows once the caller passes a new isOn.
   */
  onSwitch: (isOn: boolean) => void;
  description?: string | undefined;
  children?: ReactNode;
}

/** An installed plugin or skill, with its switch. */
export function ExtensionCard(props: ExtensionCardProps) {
  const { name, version, state, icon, actions, isOn, isBusy, onSwitch, description, children } = props;
  return (
    <Card className="extension-card" surface="inverted" padding="compact">
      <div className="extension-card__head">
        <div className="extension-card__title">
          {icon}
          <h2 className="extension-card__name">{name}</h2>
          <Version>{version}</Version>
          {state && (
            <Badge variant={state.variant} size="extra-small">
              {state.text}
            </Badge>
          )}
        </div>
        {actions}
        <Toggle
          size="small"
          checked={isOn}
          disabled={isBusy}
          aria-label={name}
          onChange={(event) => onSwitch(event.currentTarget.checked)}
        >
          {isOn ? 'Enabled' : 'Disabled'}
        </Toggle>
      </div>
      {description && <p className="settings-page__hint">{description}</p>}
      {children}
    </Card>
  );
}

/**
 * Puts a "v" before the version, so "2.1.0" reads "v2.1.0". A missing or empty version draws
 * nothing, not a lone "v".
 */
export function Version({ children }: { children: string | undefined }) {
  return children ? <span className="extension-card__version">v{children}</span> : null;
}
