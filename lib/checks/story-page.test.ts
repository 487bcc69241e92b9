/*
 * Checks that `StoryPage` gives up a story whose script blocks the page, closes that page and
 * shows the next story on a new one.
 */
import { chromium, type Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { BUTTON, storybookWith } from '../../e2e/harness/plain-storybook.ts';
import { StoryPage } from './story-page.ts';

test('a story that never ends is not loaded again once it was given up', async () => {
  // The first load succeeds. Only when the preview is asked to show a story again does it run into
  // the endless loop.
  const content = `${BUTTON}<script>
    const endless = () => {
      for (;;) {}
    };
    onload = () => {
      document.body.className = 'sb-show-main';
      Object.assign(__STORYBOOK_PREVIEW__, { onSetCurrentStory: endless, onForceRemount: endless });
    };
  </script>`;
  const { place } = await storybookWith({ 'save--one': { name: 'One', content } });
  const browser = await chromium.launch({ executablePath: place.standInBrowser ?? '' });
  onTestFinished(() => browser.close());
  const pages: Page[] = [];
  const openPage = async () => {
    pages.push(await browser.newPage());
    return pages.at(-1) as Page;
  };
  const storyPage = new StoryPage(openPage, place.storybook.address);
  const subject = { story: { id: 'save--one', name: 'One' }, state: 'default' } as const;
  const see = (patience: number) =>
    storyPage.see(
      subject,
      { waitUntil: 'load', timeLimit: 20_000, end: Date.now() + patience },
      async ({ failure }) => failure,
    );

  expect(await see(60_000)).toBeNull();
  await expect(see(500)).rejects.toThrow('A script of the story may never end.');
  // `leave` doesn't wait for the page to close, so the test has to.
  await vi.waitFor(() => expect(pages[0]?.isClosed()).toBe(true), 20_000);
  expect(await see(60_000)).toBeNull();
  // The second look reused the first page; a third page would mean that it had loaded the story
  // again after its time was up.
  expect(pages).toHaveLength(2);
});
