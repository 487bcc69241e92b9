/*
 * Checks in a browser, where widths are real, that the tabs' labels fold in a narrow header and
 * unfold in a wide one.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { mount } from '../../kit/foundation/mount.ts';
import '../theme.css';
import './frame-header.css';
import { PageTabs } from './page-tabs.tsx';

test('the labels fold when they have no room, and only then', async () => {
  const { render } = mount(null);
  // A tab of 60 pixels or less counts as folded to its icon.
  const showsLabel = (name: string) => page.getByRole('tab', { name }).element().clientWidth > 60;
  // The return to 600 matters: labels that are already folded must be found to fit again.
  for (const [width, hasRoom] of [
    [600, true],
    [440, false],
    [600, true],
  ] as const) {
    render(
      <header className="app__header" style={{ width }}>
        <PageTabs />
        <div className="app__header-actions">Mira Okafor</div>
      </header>,
    );
    await expect.poll(() => showsLabel('Guidance')).toBe(hasRoom);
    // The chosen one's label would push the others away.
    expect(showsLabel('Components')).toBe(hasRoom);
  }
});
