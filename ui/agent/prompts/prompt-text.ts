import type { PromptChecks } from './platform-profile.ts';

/** One blank line between the sections; those without text are left out. */
export function joinSections(...sections: string[]): string {
  return sections.filter(Boolean).join('\n\n');
}

/** What a prompt says where a check is on, and where it is off. */
export type CheckSteps = { [check in keyof PromptChecks]: { on: string; off: string } };

/** The last steps of a prompt's numbered list. */
export function numberChecks(first: number, steps: CheckSteps, checks: PromptChecks): string {
  const order = ['css', 'composition', 'accessibility', 'visual'] as const;
  return order.map((check, index) => `${first + index}. ${steps[check][checks[check] ? 'on' : 'off']}`).join('\n');
}
