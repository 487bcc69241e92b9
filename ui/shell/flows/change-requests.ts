import { requestPanel } from './panel-request.ts';
import { requestWork } from './request-work.ts';
import { askAgent, session } from './session.ts';

/** What the user typed: a change to what is in hand, or the beginning of something new. */
export function sendRequest(text: string): void {
  requestPanel('agent');
  if (session.get().component) requestChange(text);
  else requestWork({ prompt: text }, () => void askAgent({ mode: 'generate', text }));
}

export function requestChange(text: string): void {
  const name = session.get().componentName;
  requestWork({ kind: 'change', ...(name && { name }), prompt: text }, () => void askAgent({ mode: 'iterate', text }));
}

const CHECKS: Record<string, { issue: string; passes: string } | undefined> = {
  validate_css: { issue: 'CSS validation issue', passes: 'CSS validation' },
  validate_composition: { issue: 'composition issue', passes: 'composition validation' },
  check_accessibility: { issue: 'accessibility issue', passes: 'A11y validation' },
};

/** Has the agent mend what a check found in the artifact in hand. */
export function requestFix(tool: string, issue: string): void {
  if (!session.get().componentName) return;
  const check = CHECKS[tool] ?? { issue: 'issue', passes: 'validation' };
  requestChange(`Fix this ${check.issue}: ${issue}\n\nEnsure the component passes ${check.passes}.`);
}
