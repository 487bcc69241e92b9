import { beforeEach, expect, test } from 'vitest';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { artifact } from '../../workspace/artifact.ts';
import { platforms } from '../../workspace/platforms.ts';
import { agentRun, noteChange, noteCheck, reset } from '../run.ts';
import { auditItems } from './audit-items.ts';
import { offeredChecks, runCheck } from './studio-checks.ts';

/**
 * In the order of the checks: styles, accessibility, composition.
 */
const statuses = () => auditItems(agentRun.get().events, artifact.get().component).map(({ status }) => status);

beforeEach(() => {
  reset();
  standInDesktop({
    readComponent: () => ({ css: '.a { color: #123456 }', tsx: '' }),
    readTokenFiles: () => ({ cssVariables: ['--ink'] }),
  });
});

test('the studio checks the files as they are, and forgets it once they change', async () => {
  artifact.set({ componentName: 'Button', component: { css: '', tsx: '', stories: '' }, componentWritten: true });
  await runCheck('validate_css');
  expect(statuses()).toEqual(['failed', 'pending', 'pending']);
  // The newest counts, whoever asked for it.
  noteCheck('validate_css', 'valid');
  noteCheck('check_accessibility', 'Accessibility audit passed for 2 stories of "Button".');
  expect(statuses()).toEqual(['passed', 'passed', 'pending']);
  // A change at time 0 lies before the checks and outdates nothing. One later than now outdates
  // the accessibility result, while the styles keep theirs.
  noteChange(0);
  expect(statuses()).toEqual(['passed', 'passed', 'pending']);
  // Another component's styles, say.
  noteChange(Date.now() + 1);
  expect(statuses()).toEqual(['passed', 'outdated', 'pending']);
  await runCheck('validate_css');
  // No change is noted here: the new text differs from the one checked, which is enough for
  // "outdated".
  artifact.set({ component: { css: '.a { color: var(--ink) }', tsx: '', stories: '' } });
  expect(statuses()).toEqual(['outdated', 'outdated', 'pending']);
});

test('a platform has only the checks that it asks for', () => {
  // Switching `css` off removes that check, and composition isn't offered under these conventions
  // either.
  platforms.set({ conventions: { framework: 'vue', validation: { css: false } }, conventionsText: 'framework: vue' });
  expect(offeredChecks()).toEqual(['check_accessibility']);
});
