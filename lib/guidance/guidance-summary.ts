/*
 * Turns a project's system guidance into a short Markdown text for an agent and estimates its size
 * in tokens. The guidance is opened, summarized in a fixed order of sections and returned along
 * with the summary. Sections with nothing to say vanish with their headings, so only the title and
 * the note on precedence are sure to appear.
 */
import type { GuidanceReadResult, SystemGuidance } from '../../common/project/system-guidance.ts';
import { openGuidance } from './system-guidance.ts';

/** In every summary, so that whoever sees nothing else knows how conflicts resolve. */
const PRECEDENCE =
  "This is the design system's own voice: follow it over platform conventions, but an explicit user request overrides it. Component specs may tighten the accessibility baseline, never loosen it.";

export function summarizeGuidanceForAgent(guidance: SystemGuidance): string {
  const { intent, principles = [], conventions = {}, accessibility = {}, decisions = [] } = guidance;
  const { sizes, events, controlled, naming } = conventions;
  const { conformance, focus, announcements } = accessibility;
  return [
    ...['# System Guidance', '', PRECEDENCE, ''],
    ...section('Intent', [intent?.trim()]),
    ...section(
      'Principles',
      principles.map((item) => `- **${item.principle}** — ${item.guidance}`),
    ),
    ...section('API Conventions', [
      sizes?.length && `- Size scale: ${sizes.join(', ')} — the only size values allowed in props.`,
      events && `- Events: ${events}`,
      controlled && `- Controlled pattern: ${controlled}`,
      naming && `- Naming: ${naming}`,
    ]),
    ...section('Accessibility Baseline', [
      conformance && `- Conformance: ${conformance}`,
      focus && `- Focus: ${focus}`,
      announcements && `- Announcements: ${announcements}`,
    ]),
    ...section(
      'Decisions',
      decisions.map((item) => `- **${item.decision}** — ${item.rationale}`),
    ),
  ]
    .join('\n')
    .trimEnd();
}

export async function readGuidanceResult(projectRoot: string): Promise<GuidanceReadResult> {
  // Without guidance, the remaining fields tell the caller why, and are spread last so that they
  // win. With guidance they are dropped.
  const { guidance, ...fault } = await openGuidance(projectRoot);
  if (!guidance) return { guidance, summary: null, tokenEstimate: 0, ...fault };
  const summary = summarizeGuidanceForAgent(guidance);
  // Four characters a token, roughly.
  return { guidance, summary, tokenEstimate: Math.ceil(summary.length / 4) };
}

function section(title: string, lines: (string | number | undefined)[]): string[] {
  // Filtering comes before the heading is decided on, so a section of unset fields yields no lines
  // at all.
  const said = lines.filter((line): line is string => typeof line === 'string' && line !== '');
  return said.length > 0 ? [`## ${title}`, ...said, ''] : [];
}
