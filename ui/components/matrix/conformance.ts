/*
 * Puts a component's conformance into words and icons, and picks out the deviations that still
 * need approval. Labels and icons are keyed by the full status type, so a new status won't compile
 * without both. The note joins the label, an explanation and the recorded details, one to a line.
 */
import { CircleCheck, CircleQuestionMark, CircleX, ClockAlert, Split } from 'lucide-react';
import type { ConformanceStatus, ConformanceSummary, Deviation } from '../../../common/components/components.ts';
import type { IconComponent } from '../../kit/kit.ts';

/** In the order of the legend. */
export const CONFORMANCE_LABELS: Record<ConformanceStatus, string> = {
  synced: 'Synced',
  stale: 'Stale',
  deviated: 'Deviated',
  failing: 'Failing',
  unknown: 'Unknown',
};

export const CONFORMANCE_ICONS: Record<ConformanceStatus, IconComponent> = {
  synced: CircleCheck,
  stale: ClockAlert,
  deviated: Split,
  failing: CircleX,
  unknown: CircleQuestionMark,
};

/**
 * A status without an entry gets no explanation, and the note leaves that line out.
 */
const EXPLANATIONS: Partial<Record<ConformanceStatus, string>> = {
  stale: 'The shared spec changed after this platform was last recorded.',
  unknown: 'No .corvalen.json implementation metadata was found yet.',
};

/** What the agent has found that the component can't do as the spec says. */
export const awaitingApproval = (summary: ConformanceSummary | undefined): Deviation[] =>
  summary?.deviations.filter(({ approved }) => approved === false) ?? [];

/**
 * The order matters: an open approval comes before any status, and an existing implementation
 * record rules out the text that says no metadata was found.
 */
function explanationOf(status: ConformanceStatus, summary: ConformanceSummary | undefined): string | undefined {
  if (awaitingApproval(summary).length > 0) return 'It differs from the spec, which you have yet to approve.';
  if (status === 'unknown' && summary?.implementation) return 'Nobody has compared it with the spec yet.';
  return EXPLANATIONS[status];
}

/**
 * Parts that don't apply are false, undefined or 0, and the filter drops them. Synced with
 * libraries a and b, and nothing else, gives two lines: "Synced implementation" and
 * "Implementation libraries: a, b".
 */
export function conformanceNote(status: ConformanceStatus, summary: ConformanceSummary | undefined): string {
  const { libraries = [], adaptations = [] } = summary?.implementation ?? {};
  return [
    `${CONFORMANCE_LABELS[status]} implementation`,
    explanationOf(status, summary),
    libraries.length > 0 && `Implementation libraries: ${libraries.join(', ')}`,
    adaptations.length > 0 && `Adaptations: ${reasons(adaptations)}`,
    summary?.deviations.length && `Deviations: ${reasons(summary.deviations)}`,
  ]
    .filter(Boolean)
    .join('\n');
}

/**
 * A difference without a reason adds nothing, not even a separator.
 */
const reasons = (differences: { reason?: string }[]) => differences.flatMap(({ reason }) => reason ?? []).join('; ');
