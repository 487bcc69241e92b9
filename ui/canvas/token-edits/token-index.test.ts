/*
 * Reloads the canvas tokens of a project marked as having none and then looks into its folder,
 * since reading token files would itself have written one there.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import { project } from '../../workspace/project.ts';
import { createCanvasTokens } from './token-index.ts';

test('a project without tokens gets no file of them because its components are looked at', async () => {
  const folder = await openInPage();
  project.set({ hasTokens: false });
  onTestFinished(() => project.set({ hasTokens: true }));
  await createCanvasTokens().reload();
  expect(await folder.files('tokens')).toEqual([]);
});
