/*
 * Takes the library offer through one long visit, with mocks answering for the desktop side. The
 * offer appears, a radio leads to another folder, a look that finds nothing shows its message, and
 * the library looked at last is adopted. The steps build on each other, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { setUpOrOffer } from '../../workspace/library-offer.ts';
import { LibraryOfferDialog } from './library-offer-dialog.tsx';

/**
 * The platform is 'react' whatever the folder, and just 'ui' is marked as one of many, so the note
 * about packages can show for that folder alone.
 */
const library = (componentsFolder: string, components: string[]) => ({
  library: {
    platformId: 'react',
    componentsFolder,
    components,
    lines: [`componentsDir: ${componentsFolder}`],
    isOneOfMany: componentsFolder === 'ui',
    others: [{ platformId: 'vue', componentsFolder: 'packages/vue', components: 12 }],
  },
});

test('whoever sets up a library is asked first whether to use the one that is there', async () => {
  const adopt = vi.fn(() => ({ ok: true }));
  const create = vi.fn(() => ({ ok: true, jobId: 'job' }));
  // A call without a folder is answered as 'src', which makes that the first library offered.
  const find = vi.fn(({ componentsFolder = 'src' }: { componentsFolder?: string }) =>
    componentsFolder === 'nowhere' ? { library: null } : library(componentsFolder, ['Button', 'Card']),
  );
  standInDesktop({
    findLibrary: find,
    adoptLibrary: adopt,
    createPlatform: create,
  });
  mount(<LibraryOfferDialog />);
  // False, since the set-up is held back while the offer stands. `create` must stay uncalled to
  // the end.
  expect(await setUpOrOffer('react')).toBe(false);
  await expect.element(page.getByText('componentsDir: src')).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);

  await userEvent.click(page.getByRole('radio', { name: 'packages/vue 12 components' }));
  await expect.element(page.getByText('componentsDir: packages/vue')).toBeVisible();
  // The choice's platform has to go along with its folder: the library on show is for 'react', yet
  // the search asks for 'vue'.
  expect(find).toHaveBeenLastCalledWith({ id: 'vue', componentsFolder: 'packages/vue' });

  const folder = page.getByRole('textbox', { name: 'Folder of the components' });
  await userEvent.fill(folder, 'nowhere');
  await userEvent.click(page.getByRole('button', { name: 'Look there' }));
  await expect.element(page.getByText('No components were found in “nowhere”.')).toBeVisible();
  await userEvent.fill(folder, 'ui');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('componentsDir: ui')).toBeVisible();
  await expect.element(page.getByText(/one package at a time/)).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Use this library' }));
  await expect.poll(() => page.getByRole('dialog').query()).toBeNull();
  // The last answer counts, with its folder 'ui', and not the 'src' that was offered first.
  expect(adopt).toHaveBeenCalledWith({ id: 'react', componentsFolder: 'ui' });
  expect(create).not.toHaveBeenCalled();
});
