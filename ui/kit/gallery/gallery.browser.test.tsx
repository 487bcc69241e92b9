import axe from 'axe-core';
import { expect, test } from 'vitest';
import { mount } from '../foundation/mount.ts';
import { failures, Gallery, sections } from './gallery.tsx';

test('every section loads', () => {
  expect(failures).toEqual([]);
});

test.for(sections)('$title has no accessibility fault on either surface', async ({ id }) => {
  const { host } = mount(<Gallery />);
  const { violations } = await axe.run(host.querySelector(`#${id}`) as HTMLElement, {
    // The gallery shows every member twice, its landmarks too.
    rules: { 'landmark-unique': { enabled: false } },
  });
  const faults = violations.flatMap(({ id: rule, nodes }) =>
    nodes.map(({ target, failureSummary }) => `${place(String(target[0]))}: ${rule} at ${target}\n${failureSummary}`),
  );
  expect(faults.join('\n\n')).toBe('');
});

function place(selector: string): string {
  const element = document.querySelector(selector);
  const member = element?.closest<HTMLElement>('[data-specimen]')?.dataset.specimen;
  return `${member} on the ${element?.closest('[data-surface]') ? 'inverse' : 'light'} surface`;
}
