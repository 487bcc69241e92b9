import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { setUpOrOffer } from '../../workspace/library-offer.ts';
import { LibraryOfferDialog } from './library-offer-dialog.tsx';

const library = (componentsFolder: string, components: string[]) => ({
  library: { platformId: 'react', componentsFolder, components, lines: [`componentsDir: ${componentsFolder}`] },
});

test('whoever sets up a library is asked first whether to use the one that is there', async () => {
  const adopt = vi.fn(() => ({ ok: true }));
  const create = vi.fn(() => ({ ok: true, jobId: 'job' }));
  standInDesktop({
    findLibrary: ({ componentsFolder = 'src' }: { componentsFolder?: string }) =>
      componentsFolder === 'nowhere' ? { library: null } : library(componentsFolder, ['Button', 'Card']),
    adoptLibrary: adopt,
    createPlatform: create,
  });
  mount(<LibraryOfferDialog />);
  expect(await setUpOrOffer('react')).toBe(false);
  await expect.element(page.getByText('componentsDir: src')).toBeVisible();
  expect(await accessibilityFaults()).toEqual([]);

  const folder = page.getByRole('textbox', { name: 'Folder of the components' });
  await userEvent.fill(folder, 'nowhere');
  await userEvent.click(page.getByRole('button', { name: 'Look there' }));
  await expect.element(page.getByText('There are no React components in “nowhere”.')).toBeVisible();
  await userEvent.fill(folder, 'ui');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('componentsDir: ui')).toBeVisible();
  await userEvent.click(page.getByRole('button', { name: 'Use this library' }));
  await expect.poll(() => page.getByRole('dialog').query()).toBeNull();
  expect(adopt).toHaveBeenCalledWith({ id: 'react', componentsFolder: 'ui' });
  expect(create).not.toHaveBeenCalled();
});
