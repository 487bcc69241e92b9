/*
 * Shows token figures for the current run in one line, or nothing while the setting is off or no
 * usage event has come. The text is derived from the run's events and worked out again only when
 * that array is replaced.
 */
import { useMemo } from 'react';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import { usageFigures } from '../../../common/project/work-orders.ts';
import { useStore } from '../../store/store.ts';
import { settings } from '../../workspace/settings.ts';
import { agentRun } from '../run.ts';

/** What the run has taken so far, as the provider counts it after each answer of the model. */
export function RunFigures() {
  const isWanted = useStore(settings, (now) => now.usageStatsEnabled);
  const events = useStore(agentRun, (now) => now.events);
  const text = useMemo(() => figuresOf(events), [events]);
  if (!isWanted || !text) return null;
  return (
    <span
      className="agent-chat__figures"
      title="The speed of the last answer, then this run as a whole: all tokens, those of them in the provider’s cache, and the model’s turns"
    >
      {text}
    </span>
  );
}

function figuresOf(events: readonly AgentEvent[]): string {
  const answers = events.filter((event) => event.type === 'usage' || event.type === 'usage_unavailable');
  const last = answers.at(-1);
  if (!last) return '';
  // Answers without usage are left out of the sums but still count as turns. Totals of 1,200 and
  // 2,000 with an unavailable answer between them give 3,200 total and 3 turns; the speed is that
  // of the last answer alone.
  const counted = answers.flatMap((event) => (event.type === 'usage' ? [usageFigures(event)] : []));
  const sum = (name: 'total' | 'cached') => counted.reduce((all, figures) => all + figures[name], 0);
  return [
    last.type === 'usage' ? `${usageFigures(last).tokensPerSecond} tokens/s` : 'Token usage unavailable',
    counted.length > 0 && `${sum('total').toLocaleString()} total`,
    sum('cached') > 0 && `${sum('cached').toLocaleString()} cached`,
    answers.length === 1 ? '1 turn' : `${answers.length} turns`,
  ]
    .filter(Boolean)
    .join(' · ');
}
