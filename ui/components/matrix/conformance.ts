import { CircleCheck, CircleQuestionMark, CircleX, ClockAlert, Split } from 'lucide-react';
import type { ConformanceStatus, ConformanceSummary } from '../../../common/components/components.ts';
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

const EXPLANATIONS: Partial<Record<ConformanceStatus, string>> = {
  stale: 'The shared spec changed after this platform was last recorded.',
  unknown: 'No .corvalen.json implementation metadata was found yet.',
};

export function conformanceNote(status: ConformanceStatus, summary: ConformanceSummary | undefined): string {
  const { libraries = [], adaptations = [] } = summary?.implementation ?? {};
  return [
    `${CONFORMANCE_LABELS[status]} implementation`,
    EXPLANATIONS[status],
    libraries.length > 0 && `Implementation libraries: ${libraries.join(', ')}`,
    adaptations.length > 0 && `Adaptations: ${reasons(adaptations)}`,
    summary?.deviations.length && `Deviations: ${reasons(summary.deviations)}`,
  ]
    .filter(Boolean)
    .join('\n');
}

const reasons = (differences: { reason?: string }[]) => differences.flatMap(({ reason }) => reason ?? []).join('; ');
