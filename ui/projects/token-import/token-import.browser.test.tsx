import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { TokenConfigProposal, TokenImportProposal } from '../../../common/tokens/token-import.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { TokenImportScreen } from './token-import-screen.tsx';

/**
 * What the layers have in common; proposalFor adds whether the file exists and its token count.
 */
const layer = { id: 'primitive', label: 'Primitive', shared: false, file: 'a.json', sample: null, error: null };

/**
 * Builds a proposal with one layer. The shape follows from the brands, and reading 0 tokens also
 * marks the layer as missing. The cast is needed because just a part of the type is filled in.
 */
const proposalFor = (dir: string, brands: string[], tokensRead: number) =>
  ({
    candidate: {
      dir,
      brands,
      shape: brands.length > 0 ? 'brand-per-directory' : 'flat',
      layerFiles: [],
      documentCount: 4,
    },
    config: { tokens: {} },
    yaml: `tokens: { dir: ${dir} }`,
    dryRun: {
      layers: [{ ...layer, exists: tokensRead > 0, tokenCount: tokensRead }],
      brands: [],
      notes: [],
      tokensRead,
      danglingReferences: [],
      leftOut: [],
    },
    cssPrefix: { prefix: '', builtCss: [], matched: 12 },
    build: { build: null, reason: 'No script builds tokens.' },
  }) as unknown as TokenConfigProposal;

/**
 * Two proposals, so that the choice between trees is drawn. The first reads nothing, which brings
 * up the warning while it is selected.
 */
const proposal = {
  existingConfig: null,
  proposals: [proposalFor('design', ['light', 'dark'], 0), proposalFor('', [], 7)],
  truncated: true,
} as unknown as TokenImportProposal;

const refusal = 'corvalen.yml already exists in this project. Corvalen will not overwrite it.';
const invoke = vi.fn();
const opened = { onBack: vi.fn(), onSkip: vi.fn(), onWritten: vi.fn() };
const button = (name: string | RegExp) => page.getByRole('button', { name });
const draw = (changed: Partial<TokenImportProposal> = {}) =>
  mount(<TokenImportScreen directory="/home/ana/site" proposal={{ ...proposal, ...changed }} {...opened} />);

beforeEach(() => {
  // The mocks live for the whole file, so calls and queued rejections would otherwise leak into
  // the next test. After the reset invoke returns undefined, which the screen takes for a write
  // that worked.
  vi.resetAllMocks();
  standInDesktop({}, { invoke });
});

test('writes what is shown for the chosen tree; a refusal leaves the other way open', async () => {
  draw();
  await expect.element(page.getByText(/4 token documents across 2 brands/)).toBeVisible();
  await expect.element(page.getByText(/^This config reads no tokens back/)).toBeVisible();
  // The second proposal has no brands and no layer files, hence "flat" in its button.
  await userEvent.click(button(/flat · 7 tokens/));
  // Rejects one call, as the desktop side does when the file is already there.
  invoke.mockRejectedValueOnce(new Error(refusal));
  await userEvent.click(button('Write corvalen.yml & open'));
  await expect.element(page.getByText(refusal)).toBeVisible();
  // The text and the empty brands belong to the second proposal, which shows that the chosen tree
  // is written and not the first one.
  expect(invoke).toHaveBeenCalledWith('writeTokenConfig', {
    directory: '/home/ana/site',
    yaml: 'tokens: { dir:  }',
    brands: [],
  });
  expect(opened.onWritten).not.toHaveBeenCalled();
  await userEvent.click(button('Open without a config'));
  expect(opened.onSkip).toHaveBeenCalledOnce();
});

test('what a configuration leaves out is counted and named', async () => {
  const part = proposalFor('src', [], 25);
  // Listed smallest first, so the expected order below shows that the screen sorts by count.
  // Together with the 25 read they make 81.
  part.dryRun.leftOut = [
    { file: 'theme/role.tokens.json', tokenCount: 1 },
    { file: 'theme/text.tokens.json', tokenCount: 55 },
  ];
  draw({ proposals: [part] });
  await expect.element(page.getByText(/^Read 25 of 81 tokens/)).toBeVisible();
  const listed = page.getByRole('alert').getByRole('listitem').elements();
  expect(listed.map((one) => one.textContent)).toEqual([
    '55 tokens in theme/text.tokens.json',
    '1 token in theme/role.tokens.json',
  ]);
});

test('a project that could not be opened after the write can be opened with a second press', async () => {
  draw();
  opened.onWritten.mockRejectedValueOnce(new Error('disk full'));
  await userEvent.click(button('Write corvalen.yml & open'));
  await expect.element(page.getByText('disk full')).toBeVisible();
  await userEvent.click(button('Write corvalen.yml & open'));
  await vi.waitFor(() => expect(opened.onWritten).toHaveBeenCalledTimes(2));
  // Two presses, two openings, but a single write: the text was remembered after the first.
  expect(invoke).toHaveBeenCalledOnce();
});

test('an existing file is only shown', async () => {
  draw({ existingConfig: '# ours' });
  await expect.element(page.getByText('# ours')).toBeVisible();
  // The complete list of buttons is compared, so a button for writing would make this fail.
  expect(
    page
      .getByRole('button')
      .elements()
      .map((one) => one.textContent),
  ).toEqual(['Back', 'Open project']);
});
