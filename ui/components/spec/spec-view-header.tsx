/*
 * Draws the bar above a spec: the title, the badges that tell whether it can be edited and is
 * saved, and the switch between document and YAML. It keeps no state of its own. The mode and the
 * editing state come in as props, and a chosen tab goes back out through `onModeChange`, so the
 * switch moves only when the parent passes the new mode.
 */
import './spec-view-header.css';
import { FileCode, FileText, ScrollText } from 'lucide-react';
import { Badge, type BadgeVariant, Icon, PaneTitle, Tab, Tabs, Tooltip } from '../../kit/kit.ts';

export type SpecViewMode = 'doc' | 'raw';

interface StateBadgeProps {
  variant: BadgeVariant;
  label: string;
  explanation: string;
}

/**
 * `satisfies` checks each entry and still keeps the three keys as literals. With a plain
 * `Record<string, StateBadgeProps>` annotation, `keyof typeof EDITING` would widen to string and
 * the `editing` prop would accept any text.
 */
const EDITING = {
  editable: {
    variant: 'info',
    label: 'Editable',
    explanation: 'Click any description or decision to edit it.',
  },
  locked: {
    variant: 'warning',
    label: 'Locked while generating',
    explanation: 'The agent is writing to this spec. Editing resumes when it finishes.',
  },
  'read-only': {
    variant: 'neutral',
    label: 'Read-only',
    explanation: 'Recipes are generated from their components and cannot be edited here.',
  },
} satisfies Record<string, StateBadgeProps>;

export interface SpecViewHeaderProps {
  componentName?: string;
  /** Absent while there is no spec. */
  mode?: SpecViewMode;
  onModeChange?: (mode: SpecViewMode) => void;
  /**
   * Without it no editing badge is shown; the unsaved badge is independent and may stand beside
   * it.
   */
  editing?: keyof typeof EDITING;
  isUnsaved?: boolean;
}

export function SpecViewHeader({ componentName, mode, onModeChange, editing, isUnsaved = false }: SpecViewHeaderProps) {
  return (
    <header className="spec-view-header">
      {componentName ? (
        <PaneTitle name={componentName} detail="Spec" />
      ) : (
        <div className="spec-view-header__title">
          <Icon icon={ScrollText} size="small" />
          Spec
        </div>
      )}
      <div className="spec-view-header__state">
        {isUnsaved && (
          <StateBadge
            variant="error"
            label="Unsaved"
            explanation="The file still holds the text from before your edit."
          />
        )}
        {editing && <StateBadge {...EDITING[editing]} />}
      </div>
      {mode && (
        <Tabs
          role="group"
          aria-label="Spec view mode"
          size="small"
          inverted
          collapseInactiveLabels={false}
          value={mode}
          onValueChange={(value) => onModeChange?.(value as SpecViewMode)}
        >
          <Tab value="doc" icon={FileText}>
            Document
          </Tab>
          <Tab value="raw" icon={FileCode}>
            YAML
          </Tab>
        </Tabs>
      )}
    </header>
  );
}

/**
 * A badge is no control by itself, so `tabIndex` puts it in the tab order. Otherwise the keyboard
 * couldn't reach the element that carries the explanation.
 */
function StateBadge({ variant, label, explanation }: StateBadgeProps) {
  return (
    <Tooltip content={explanation} placement="bottom">
      <Badge size="extra-small" variant={variant} inverted tabIndex={0}>
        {label}
      </Badge>
    </Tooltip>
  );
}
