import { conventionText, conventionValue, type PlatformConventions } from '../platforms/platform-conventions.ts';
import { isRecord } from '../values/records.ts';

/** A named check of a component, as a `platform.yml` declares it: the agent gets a tool of the same name. */
export interface PlatformAudit {
  id: string;
  description?: string;
  /** Only the services look into it. */
  runner?: unknown;
}

export const ACCESSIBILITY_AUDIT_ID = 'check_accessibility';

const ACCESSIBILITY_DESCRIPTION =
  'Run an accessibility audit (axe-core via Storybook Vitest addon) against all rendered stories for a component. ' +
  'Checks for WCAG violations including color contrast, missing ARIA attributes, and semantic HTML issues. Use this ' +
  'after writing a component to verify accessibility compliance. Audits ALL stories (variants) for the component to ' +
  'catch issues on specific variants like contrast problems on warning/error states. Returns violations with ' +
  'descriptions and suggested fixes.';

/**
 * The audits of a platform: those that it declares, and the one of accessibility unless that is switched off. A library
 * that is used where it already lives gets none that it doesn't ask for.
 */
export function effectiveAudits(conventions: PlatformConventions): PlatformAudit[] {
  const declared = declaredAudits(conventions);
  if (conventionValue(conventions, 'validation', 'accessibility') === false) {
    return declared.filter(({ id }) => id !== ACCESSIBILITY_AUDIT_ID);
  }
  const isDeclared = declared.some(({ id }) => id === ACCESSIBILITY_AUDIT_ID);
  if (isDeclared || conventionText(conventions, 'paths', 'libraryRoot') !== null) return declared;
  return [...declared, accessibilityAudit(conventions)];
}

/** People write the list by hand: an entry without a name names no audit. */
function declaredAudits(conventions: PlatformConventions): PlatformAudit[] {
  const audits = conventionValue(conventions, 'audits');
  return Array.isArray(audits)
    ? audits.filter((audit): audit is PlatformAudit => isRecord(audit) && typeof audit.id === 'string')
    : [];
}

function accessibilityAudit(conventions: PlatformConventions): PlatformAudit {
  const ending = conventionValue(conventions, 'framework') === 'react' ? 'tsx' : 'ts';
  return {
    id: ACCESSIBILITY_AUDIT_ID,
    description: ACCESSIBILITY_DESCRIPTION,
    runner: {
      type: 'vitest-storybook',
      project: 'storybook',
      filter: conventionText(conventions, 'output', 'storyPattern') ?? `{ComponentName}.stories.${ending}`,
      reportType: 'a11y',
    },
  };
}
