import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { StorybookEvent } from '../../common/canvas/storybook.ts';
import { refusalOf } from '../../common/project/project-commands.ts';
import { applyChanges, type TokenSave } from '../../common/tokens/token-changes.ts';
import { tokenLayersOf } from '../../common/tokens/token-layers.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import '../shell/theme.css';
import { TokenManager, type TokenManagerHandle, type TokenManagerProps } from './tokens.tsx';

const token = ($value: unknown) => ({ $value });

/**
 * Three layers in which a reference points one layer down: `button.background` leads to
 * `surface.brand`, that to `color.blue.600`, and so to `#2563eb`. Nothing refers to
 * `color.blue.400`, while `surface.page` refers to `color.white`; the tests on deleting rest on
 * that difference. No token has a `$type`, so a kind can come only from how the values look.
 */
const DOCUMENTS = {
  primitive: {
    color: { white: token('#ffffff'), blue: { 400: token('#60a5fa'), 600: token('#2563eb') } },
    space: { sm: token('8px') },
  },
  semantic: { surface: { page: token('{color.white}'), brand: token('{color.blue.600}') } },
  component: { button: { background: token('{surface.brand}') } },
};

/**
 * Set when the page subscribes, so a test can call it only after `open`. It holds the listener
 * that subscribed last.
 */
let tellOfStorybook: (event: StorybookEvent) => void;

/** A project's files as the page sees them. Answers whatever it writes, and the brand that it switches to. */
function serve(
  documents: Record<string, TokenDocument> = DOCUMENTS,
  { brandsLocked = false, notes = [] as string[], isUsed = false } = {},
  more: Answers = {},
) {
  // The page keeps there what the test before left unsaved.
  localStorage.clear();
  // Holds saved token changes as objects and brand switches as bare names, in the order of the
  // calls. The caller gets this very array, so it sees what is written after `serve` has returned.
  const written: unknown[] = [];
  // A copy, because a save changes these layers in place, and `DOCUMENTS` is shared by the tests.
  const layers = structuredClone(documents);
  const overlays = { dark: { semantic: {} as TokenDocument } };
  const brands = { active: 'harbour', brands: ['harbour', 'meadow'] };
  // `light` is the default mode, and only `semantic` may vary in `dark`. `shared` is true for the
  // layer with the id `primitive` alone, also when a test brings layers of its own.
  const layout = {
    layers: Object.keys(layers).map((id) => ({ id, label: id, shared: id === 'primitive' })),
    modes: { contexts: ['light', 'dark'], default: 'light', layers: ['semantic'] },
    brandsLocked,
    notes,
  };
  const services: Answers = {
    // Copied at each call: were the live objects handed out, a later save would change what the
    // page already holds, without the page having read anything.
    readTokenFiles: () => structuredClone({ layers, overlays, layout }),
    writeTokenLayer: ({ changes }: TokenSave) => {
      // Picks four fields, so whatever else a change carries does not matter to the tests. For the
      // default mode `mode` is undefined, which `toEqual` treats like a missing key; that is why
      // most expectations leave it out.
      written.push(...changes.map(({ layer, mode, path, value }) => ({ layer, mode, path, value })));
      const { documents } = applyChanges({ base: tokenLayersOf({ layers }), overlays }, layout, changes);
      // Merged into the same objects that `readTokenFiles` copies from, so the next reading
      // includes this save.
      Object.assign(layers, Object.fromEntries(documents.base));
      Object.assign(overlays, documents.overlays);
      return { ok: true, now: structuredClone({ layers, overlays }) };
    },
    listBrands: () => brands,
    // `Number(isUsed)` is the end of the slice: false gives 0 and an empty list, true gives 1 and
    // the one use in `Card`.
    findTokenUses: () => ({ uses: [{ platform: 'react', name: 'Card' }].slice(0, Number(isUsed)) }),
    getStorybookStatus: () => ({ status: 'running', shownStory: '/story/components-button--sizes' }),
    // Switching changes the active name only. Both brands show the same layers, so a test tells
    // them apart by the brand field and by the name in `written`.
    switchBrand: ({ name }: { name: string }) => {
      written.push(name);
      brands.active = name;
      return {};
    },
  };
  // Unsubscribing does nothing, so the variable keeps its listener until another one subscribes.
  const onStorybookEvent = (listener: typeof tellOfStorybook) => {
    tellOfStorybook = listener;
    return () => {};
  };
  // The model never answers.
  const startAgentStream = () => new Promise(() => {});
  // `more` is spread last, so an answer that a test brings replaces the one above with the same
  // name, `startAgentStream` included.
  standInDesktop({ ...services, startAgentStream, ...more }, { onStorybookEvent });
  return written;
}

/**
 * Mounts the page in a frame of fixed height, which the tests on scrolling need, and returns the
 * host for checks that go by selector or by measure. The props are spread after the address of
 * Storybook, so a test can give another one.
 */
async function open(props: TokenManagerProps = {}) {
  // The browser itself refuses this port, so nothing has to run nor time out.
  const { host } = mount(
    <main style={{ display: 'flex', height: 760 }}>
      <TokenManager storybookBaseUrl="http://127.0.0.1:1/" {...props} />
    </main>,
  );
  // `layer` builds a pattern from its argument, so `[a-z]` finds any tab whose name begins with a
  // small letter. The tabs come with the files; without this wait a test would act on a page that
  // is still empty.
  await expect.element(layer('[a-z]').first()).toBeVisible();
  return host;
}

/**
 * Matches the beginning of the name, so text may follow it in the tab. A name that begins another
 * finds both: `layer-3` would also find `layer-39`.
 */
const layer = (name: string) => page.getByRole('tab', { name: new RegExp(`^${name}`) });
/**
 * The colon and the space end the path, so `color.c1` does not find `color.c10`. The button stands
 * for a value at rest; while it is edited there is a text box called “Value of …” instead. Parts
 * of a composite value, such as `offsetY`, are found in the same way.
 */
const value = (path: string) => page.getByRole('button', { name: new RegExp(`^${path}: `) });
const generator = page.getByRole('region', { name: 'AI Token Generator' });
/**
 * Finds the count in singular and plural. The pattern minds capitals and wording, so neither the
 * list “Unsaved changes” nor the question about “unsaved edits” is taken for it.
 */
const unsaved = page.getByText(/unsaved change/);
const options = page.getByRole('listbox', { name: 'Tokens to refer to' }).getByRole('option');

test('what the configuration asks for and cannot have stands above the tokens', async () => {
  const notes = ['tokens.modes has no layer to overlay — ignored.', 'Resolver set "a" is missing — skipped.'];
  serve(DOCUMENTS, { notes });
  await open();
  await expect.element(page.getByRole('alert')).toHaveTextContent(notes.join(' '));
});

test('the search stays in the window beside any number of layers', async () => {
  // Forty layers, `layer-0` to `layer-39`, are far more than fit side by side. If the tabs pushed
  // the search aside, its right edge would leave the host; if they squeezed it, its width would
  // fall below the bound.
  serve(Object.fromEntries(Array.from({ length: 40 }, (_, index) => [`layer-${index}`, DOCUMENTS.primitive])));
  const host = await open();
  const search = page.getByRole('searchbox', { name: 'Search tokens' }).element().getBoundingClientRect();
  expect(search.right).toBeLessThanOrEqual(host.getBoundingClientRect().right);
  expect(search.width).toBeGreaterThan(150);
  // The last layer's tab is out of sight at first, so choosing it in the list also has to scroll
  // the tab into view.
  await page.getByRole('combobox', { name: 'Token layer' }).selectOptions('layer-39');
  await expect.element(layer('layer-39')).toBeInViewport();
});

test('what a build warns of stays in sight', async () => {
  // The build succeeds here: a warning comes with `ok: true` and still has to be shown as an
  // alert.
  serve(DOCUMENTS, {}, { rebuildTokens: () => ({ ok: true, warning: 'Two tokens share --entity-tag.' }) });
  await open();
  await page
    .getByRole('button', { name: /^Build/ })
    .first()
    .click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Two tokens share --entity-tag.');
});

test('fonts that nothing loads are told of, with the way to where their files may lie', async () => {
  const layout = { layers: [{ id: 'primitive', label: 'primitive' }], notes: [], fontFolder: 'tokens/harbour/fonts' };
  const files = { layers: DOCUMENTS, layout, fonts: { imports: [], faces: [] } };
  // `readTokenFiles` is replaced as well, because the layout that `serve` makes has no
  // `fontFolder`, and the dialog at the end names that folder.
  const more = { readTokenFiles: () => files, rebuildTokens: () => ({ ok: true, unloadedFonts: ['Exo 2', 'Lora'] }) };
  serve(DOCUMENTS, {}, more);
  const host = await open();
  await page.getByRole('button', { name: 'Build', exact: true }).click();
  const notice = page.getByRole('alert');
  await expect.element(notice).toMatchTextContent('Nothing loads “Exo 2” and “Lora”: whoever hasn’t installed them');
  expect(await accessibilityFaults(host)).toEqual([]);
  await notice.getByRole('button', { name: 'Fonts' }).click();
  await expect.element(page.getByRole('dialog')).toMatchTextContent('That file lies in tokens/harbour/fonts.');
});

// One press does two things: it takes the focus from the field, which commits the text, and it
// starts the build. `written` is looked at once, without waiting, so the value must have been
// saved by the time the build is seen to be called.
test('a press on “Build” out of an open field commits its value and builds', async () => {
  const rebuildTokens = vi.fn(() => ({ ok: true }));
  const written = serve(DOCUMENTS, {}, { rebuildTokens });
  await open();
  await value('color.white').click();
  await userEvent.keyboard('#fefefe');
  await page.getByRole('button', { name: 'Build', exact: true }).click();
  await expect.poll(() => rebuildTokens.mock.calls.length).toBe(1);
  expect(written).toMatchObject([{ path: 'color.white', value: { $value: '#fefefe' } }]);
});

test('from a changed token the keys lead to “Save” and back, not through the preview, and each step is told', async () => {
  serve();
  await open();
  await value('color.white').click();
  await userEvent.keyboard('#fefefe{Enter}');
  await expect.element(unsaved).toBeVisible();
  // The element around the count is kept, not looked up again, because the same live region later
  // says “Saved” and then falls silent. A region that was replaced would fail the checks below.
  const told = unsaved.element().closest('[role="status"]') as Element;
  const focused = () => document.activeElement?.textContent;
  const stops = [];
  // Each turn presses Tab once and notes where the focus landed, so “Save” itself ends the list.
  // Any further stop on the way, such as one inside the preview, would show up in `stops`.
  while (focused() !== 'Save') {
    await userEvent.tab();
    stops.push(focused());
  }
  expect(stops).toEqual(['Add token', 'New category', 'Review', 'Save']);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => told.textContent).toBe('Saved');
  // “Save” has nothing left to do after saving, so the focus has to go back to the changed token,
  // known here by its new text.
  expect(focused()).toBe('#fefefe');
  // “Saved” stands for a while before it is cleared, hence the longer wait.
  await expect.poll(() => told.textContent, { timeout: 6000 }).toBe('');
});

test('a value that does nothing good is marked while it is typed, with what it could mean', async () => {
  const gap = { $type: 'dimension', sm: token('16px'), auto: token('auto') };
  serve({ primitive: { gap }, semantic: { inset: token('{gap.sm}') } });
  await open();
  const row = page.getByRole('listitem').filter({ has: page.getByText('gap.sm') });
  await value('gap.sm').click();
  // The first text opens two brackets and closes one, so the proposal adds the missing one. The
  // second has a comma where CSS wants a point. Both are checked before Enter, so the mark has to
  // come from the text in the field and not from a committed value.
  for (const [typed, fault] of [
    ['calc(100% - (2 * 8px)', 'is not one complete CSS value. Did you mean calc(100% - (2 * 8px))?'],
    ['1,5rem', 'is not a size. Did you mean 1.5rem?'],
  ]) {
    await userEvent.keyboard(`{Control>}a{/Control}${typed}`);
    await expect.element(row.getByRole('status')).toHaveTextContent(`“${typed}” ${fault}`);
    await expect.element(row.getByLabelText(`“${typed}” ${fault}`)).toBeVisible();
  }
  // Commits the last text, `1,5rem`, as it was typed: the proposal is not applied. `inset` in the
  // layer above refers to it, so the fault has to show there too, with the name of the token that
  // it comes from.
  await userEvent.keyboard('{Enter}');
  await layer('semantic').click();
  await expect.element(page.getByLabelText(/^It refers to gap.sm: “1,5rem” is not a size/)).toBeVisible();
  await layer('primitive').click();
  await value('gap.sm').click();
  // A sound value in `px` comes first, so the bare `20` that follows has a unit to take over and
  // becomes `20px`.
  await userEvent.keyboard('{Control>}a{/Control}12px{Enter}');
  await value('gap.sm').click();
  await userEvent.keyboard('{Control>}a{/Control}20{Enter}');
  await expect.element(value('gap.sm')).toHaveTextContent('20px');
  // The old value `auto` has no unit to lend, so `12` stays as it is and is marked, although the
  // group is one of dimensions.
  await value('gap.auto').click();
  await userEvent.keyboard('{Control>}a{/Control}12{Enter}');
  await expect.element(page.getByLabelText('“12” has no unit. Did you mean 12px?')).toBeVisible();
});

test('a value refers to the layer directly below, by the keys of a list', async () => {
  serve();
  await open();
  await layer('component').click();
  await value('button.background').click();
  await expect.element(options.last()).toHaveAttribute('aria-selected', 'true');
  // An option's text is its path followed directly by the color at the end of the chain:
  // `surface.brand` leads over `color.blue.600` to `#2563eb`. Tokens of `primitive` are absent, as
  // that layer is two below.
  expect(options.elements().map((option) => option.textContent)).toEqual([
    'surface.page#ffffff',
    'surface.brand#2563eb',
  ]);
  await userEvent.keyboard('brand');
  expect(options.elements()).toHaveLength(1);
  // The emptied field brings both options back. Three presses on two options end on the first,
  // since the list goes round at its end.
  await userEvent.keyboard('{Control>}a{/Control}{Backspace}{ArrowDown}{ArrowDown}{ArrowDown}');
  await expect.element(options.first()).toHaveAttribute('aria-selected', 'true');
  await userEvent.keyboard('{Enter}');
  await expect.element(value('button.background')).toHaveTextContent('{surface.page}');
  await expect.element(value('button.background')).toHaveFocus();
  await expect.element(unsaved).toHaveTextContent('1 unsaved change');
});

// In the case with arrows, `8px` goes up by 1 to 9 and with Shift by 10 to 19, and the unit stays.
// Two cases end on the old `8px`, by Escape and by typing the same text, and neither may leave an
// unsaved change; the others must leave one.
test.each([
  ['Escape drops the text', '12px{Escape}', '8px'],
  ['Tab commits', '12px{Tab}', '12px'],
  ['Enter commits', '12px{Enter}', '12px'],
  ['the arrows step, by ten with Shift', '{ArrowUp}{Shift>}{ArrowUp}{/Shift}{Enter}', '19px'],
  ['unchanged text is no change', '8px{Enter}', '8px'],
])('%s', async (_, keys, after) => {
  serve();
  await open();
  await page.getByRole('link', { name: /^space/ }).click();
  await value('space.sm').click();
  await userEvent.keyboard(keys);
  await expect.element(value('space.sm')).toHaveTextContent(after);
  expect(unsaved.elements()).toHaveLength(after === '8px' ? 0 : 1);
});

test('a field that loses the focus commits a moment later, unless the focus comes back', async () => {
  serve();
  await open();
  await page.getByRole('link', { name: /^space/ }).click();
  await value('space.sm').click();
  await userEvent.keyboard('12px');
  const field = page.getByRole('textbox', { name: 'Value of space.sm' });
  const search = page.getByRole('searchbox', { name: 'Search tokens' }).element() as HTMLElement;
  // Nothing is awaited between the two calls, so the focus is back before a delayed commit could
  // run.
  search.focus();
  (field.element() as HTMLElement).focus();
  // The pause has to be longer than the delay of the commit. Had the returning focus not called it
  // off, the field would be gone by now and the next check would fail.
  await new Promise((resolve) => setTimeout(resolve, 250));
  await expect.element(field).toHaveValue('12px');
  search.focus();
  await expect.element(value('space.sm')).toHaveTextContent('12px');
});

test('a value that is half typed outlives the window', async () => {
  const written = serve();
  await open();
  await page.getByRole('link', { name: /^space/ }).click();
  await value('space.sm').click();
  await userEvent.keyboard('12px');
  // Stands for the window being closed while the field is still open: no Enter and no lost focus
  // has committed the text. It has to reach localStorage all the same, and no file. The single
  // entry can be counted on because `serve` emptied the storage.
  window.dispatchEvent(new Event('pagehide'));
  const kept = Object.entries(localStorage).filter(([key]) => key.startsWith('corvalen:unsaved-tokens'));
  expect(kept).toEqual([[expect.any(String), expect.stringContaining('"12px"')]]);
  expect(written).toEqual([]);
});

test('values of several parts keep their form, whichever part is edited', async () => {
  // One offset is a string and the other an object of number and unit. Both forms are valid input
  // here, and an edit of one part must not rewrite the other.
  const shadow = { offsetX: '0px', offsetY: { value: 1, unit: 'px' }, color: '#00000080' };
  const scrim = { colorSpace: 'srgb', components: [0, 0, 0], alpha: 0.5, hex: '#000000' };
  const fade = [
    { color: '#f00', position: 0 },
    { color: '#00f', position: 0.5 },
  ];
  const written = serve({
    primitive: {
      color: { scrim: token(scrim) },
      fade: { sky: token(fade) },
      shadow: { card: token([shadow, shadow]) },
    },
  });
  await open();
  await value('color.scrim').click();
  // The color input knows no transparency, so the old alpha has to be carried over: 0.5 × 255 =
  // 127.5, rounded to 128, which is `80` in hex and gives `#ff000080`.
  await page.getByLabelText('Color of color.scrim').fill('#ff0000');
  await expect.element(page.getByRole('textbox', { name: 'Value of color.scrim' })).toHaveValue('#ff000080');

  await page.getByRole('link', { name: /^shadow/ }).click();
  await value('shadow.card').click();
  // The token holds the same shadow twice, and the second one is edited. Enter commits the part,
  // and Escape then leaves the editor of the whole value, which gives the focus back to the token.
  await value('offsetY').last().click();
  await userEvent.keyboard('4{Enter}{Escape}');
  await expect.element(value('shadow.card')).toHaveFocus();
  await page.getByRole('link', { name: /^fade/ }).click();
  await value('fade.sky').click();
  await value('position').last().click();
  await userEvent.keyboard('0.4{Enter}{Escape}');
  await page.getByRole('button', { name: 'Save' }).click();
  // The count goes when the save is done, so `written` is complete from here on.
  await expect.element(unsaved).not.toBeInTheDocument();
  // The alpha is 0.502 and no longer 0.5, because the value went through two hex digits: 128 / 255
  // = 0.50196, kept to three places. The object form with its color space is kept.
  const red = { colorSpace: 'srgb', components: [1, 0, 0], alpha: 0.502, hex: '#ff0000' };
  const card = [shadow, { ...shadow, offsetY: { value: 4, unit: 'px' } }];
  expect(written).toEqual([
    { layer: 'primitive', path: 'color.scrim', value: token(red) },
    { layer: 'primitive', path: 'shadow.card', value: token(card) },
    { layer: 'primitive', path: 'fade.sky', value: token([fade[0], { color: '#00f', position: 0.4 }]) },
  ]);
});

test('a slip in a color is marked, whatever the layer’s rules say', async () => {
  // A hex color has 3, 4, 6 or 8 digits, so `#12345` with its five is none. The type stands on the
  // token itself as well as on its group.
  serve({ primitive: { color: { $type: 'color', typo: { $type: 'color', $value: '#12345' }, ok: token('#123') } } });
  await open();
  await expect.element(page.getByLabelText('“#12345” is not a color')).toBeVisible();
});

// `surface.page` has neither a `$type` nor a literal value, only a reference that ends in a color.
// The six hex digits still have to become a color by getting their `#`, with the capitals left as
// typed.
test('a value without a type is mended by what it looks like, also among references', async () => {
  serve();
  await open();
  await layer('semantic').click();
  await value('surface.page').click();
  await userEvent.keyboard('{Control>}a{/Control}FF8800{Enter}');
  await expect.element(value('surface.page')).toHaveTextContent('#FF8800');
});

test('a token that is named by its path is referred to, with braces or without', async () => {
  serve();
  await open();
  await layer('semantic').click();
  // `{{` is how `userEvent.keyboard` writes one literal brace. The second text is thus
  // `{color.blue.400` without a closing brace, and the check takes the doubled one off before it
  // adds its own pair.
  for (const typed of ['color.white', '{{color.blue.400']) {
    await value('surface.page').click();
    await userEvent.keyboard(`{Control>}a{/Control}${typed}{Enter}`);
    await expect.element(value('surface.page')).toHaveTextContent(`{${typed.replace('{{', '')}}`);
  }
});

test('letters that are no value mean the only token that they find, if it is known what the value has to be', async () => {
  const color = {
    neutral: { 900: token('#171717') },
    red: { 500: token('#e11') },
    blue: { 1: token('#00f'), 2: token('#11f') },
  };
  const semantic = { $type: 'color', page: token('#fff') };
  serve({ primitive: { color, size: { neutral: token('9px') } }, semantic: { surface: semantic, odd: token('a') } });
  await open();
  await layer('semantic').click();
  // Only `neutral` is resolved: among colors it finds just `color.neutral.900`, as `size.neutral`
  // is no color. `red` is a CSS color already, `blue.` finds two tokens, and `500` is read as the
  // short hex color `#500` before it is looked up as a path. For `odd` no type is known, so
  // `neutral.9` stays although it finds a single token.
  for (const [path, typed, saved] of [
    ['surface.page', 'neutral', '{color.neutral.900}'],
    ['surface.page', 'red', 'red'],
    ['surface.page', 'blue.', 'blue.'],
    ['surface.page', '500', '#500'],
    ['odd', 'neutral.9', 'neutral.9'],
  ] as const) {
    await page.getByRole('link', { name: new RegExp(`^${path.split('.')[0]}`) }).click();
    await value(path).click();
    await userEvent.keyboard(`{Control>}a{/Control}${typed}{Enter}`);
    await expect.element(value(path)).toHaveTextContent(saved);
  }
});

test('unsaved changes of every layer can be seen and taken back', async () => {
  serve();
  await open();
  await page.getByRole('button', { name: 'Delete token color.blue.400' }).click();
  await layer('semantic').click();
  await value('surface.brand').click();
  await userEvent.keyboard('{{color.white}{Enter}');
  await page.getByRole('button', { name: 'Review' }).click();
  const changes = page.getByRole('list', { name: 'Unsaved changes' }).getByRole('listitem');
  // The texts run together: path, layer, then the new value or “Deleted”, then the label of the
  // button. The changes come from two layers, though one layer is open at a time.
  expect(changes.elements().map((change) => change.textContent)).toEqual([
    'color.blue.400primitiveDeletedUndo',
    'surface.brandsemantic{color.white}Undo',
  ]);
  await page.getByRole('button', { name: 'Undo the change of color.blue.400' }).click();
  // The pressed button disappears with its change, so the focus has to move on to one that
  // remains, or keyboard users would lose their place.
  await expect.element(page.getByRole('button', { name: 'Undo the change of surface.brand' })).toHaveFocus();
  await expect.element(unsaved).toHaveTextContent('1 unsaved change');
  await layer('primitive').click();
  await expect.element(value('color.blue.400')).toBeVisible();
});

test('the keys take back the change that was made last, and save also what is being typed', async () => {
  const written = serve();
  await open();
  const give = async (path: string, text: string) => {
    await value(path).click();
    await userEvent.keyboard(`{Control>}a{/Control}${text}`);
  };
  // The second round gives `color.blue.400` the value that it already has, which counts as no
  // change. Together with the line after the loop the history is: white `#111111`, blue `#999999`,
  // white `#222222`, white `#333333`.
  for (const text of ['#111111', '#222222']) {
    await give('color.white', `${text}{Enter}`);
    await give('color.blue.400', '#999999{Enter}');
  }
  await give('color.white', '#333333{Enter}');
  const undo = '{Control>}z{/Control}';
  await userEvent.keyboard(undo);
  await expect.element(value('color.white')).toHaveTextContent('#222222');
  // The first undo took `#333333` back. These two take back white `#222222` and then blue
  // `#999999`, so blue is at its file value again and white at `#111111`.
  await userEvent.keyboard(undo + undo);
  await expect.element(value('color.blue.400')).toHaveTextContent('#60a5fa');
  await expect.element(value('color.white')).toHaveTextContent('#111111');
  await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}');
  await expect.element(value('color.blue.400')).toHaveTextContent('#999999');
  // Inside an open field the same keys belong to the text being typed. The two earlier changes
  // stay, so the count is still 2.
  await give('color.white', '#444444{Control>}z{/Control}');
  await expect.element(unsaved).toHaveTextContent('2 unsaved changes');
  // The field is still open when the save is asked for, so its text has to be committed first.
  // Otherwise `#111111` would be written in place of `#555555`.
  await userEvent.keyboard('{Control>}a{/Control}#555555{Control>}s{/Control}');
  await expect
    .poll(() => written)
    .toMatchObject([{ path: 'color.white', value: { $value: '#555555' } }, { path: 'color.blue.400' }]);
});

test('brands that the project fixes can only be switched', async () => {
  serve(DOCUMENTS, { brandsLocked: true });
  await open();
  await expect.element(page.getByLabelText('Brand')).toHaveValue('harbour');
  // Anchored at both ends, so the buttons called “Delete token …” do not count.
  expect(page.getByRole('button', { name: /^(New Brand|Delete)$/ }).elements()).toHaveLength(0);
});

test('a token that is used goes only after a question that names its users', async () => {
  serve(DOCUMENTS, { isUsed: true });
  await open();
  await page.getByRole('button', { name: 'Delete token color.blue.400' }).click();
  const question = page.getByRole('dialog', { name: 'Delete color.blue.400?' });
  await expect.element(question.getByRole('list')).toHaveTextContent('Card (react)');
  await question.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(value('color.blue.400')).toBeVisible();
  // Read once, without waiting: the token is seen to be there, and asking alone must not have left
  // a change behind.
  expect(unsaved.elements()).toHaveLength(0);
});

test('a token stays as long as others of the brand refer to it, since nothing could be saved without it', async () => {
  serve();
  await open();
  const remove = page.getByRole('button', { name: 'Delete token color.white' });
  await remove.click();
  const refusal = page.getByRole('dialog', { name: 'color.white can’t be deleted yet' });
  await expect.element(refusal.getByRole('list')).toHaveTextContent('surface.page (semantic)');
  // Unlike the question about components that use a token, this dialog offers no way round,
  // because saving would leave `surface.page` with a reference to nothing.
  expect(refusal.getByRole('button', { name: 'Delete anyway' }).elements()).toHaveLength(0);
  await refusal.getByRole('button', { name: 'Close' }).last().click();
  await layer('semantic').click();
  await value('surface.page').click();
  await userEvent.keyboard('{{color.blue.400}{Enter}');
  await layer('primitive').click();
  await remove.click();
  // The two changes are the new reference of `surface.page` and the deletion, which goes through
  // now that nothing refers to `color.white`. Both are still unsaved, so the check of references
  // has to count pending edits and not only the files.
  await expect.element(unsaved).toHaveTextContent('2 unsaved changes');
});

test('the row after a deleted one takes the focus', async () => {
  serve();
  await open();
  // Focused and then pressed with Enter, as with a keyboard alone. The button goes with its row,
  // so the focus needs a new place, and the next row is `color.blue.600`.
  (page.getByRole('button', { name: 'Delete token color.blue.400' }).element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(value('color.blue.600')).toHaveFocus();
});

test('another mode overrides what varies, gives it back, and has no tokens of its own', async () => {
  const written = serve();
  const host = await open();
  await page.getByLabelText('Token mode').selectOptions('dark');
  // `primitive` is not among the layers that the modes may vary, so in `dark` its rows are only
  // for reading and have no buttons at all.
  expect(host.querySelectorAll('.token-row button')).toHaveLength(0);
  expect(host.querySelector('.token-row')).toHaveTextContent('color.white#ffffff');

  await layer('semantic').click();
  await expect
    .element(page.getByText('New tokens are added in the "light" mode; other modes only override them.'))
    .toBeVisible();
  await value('surface.page').click();
  await userEvent.keyboard('{{color.blue.400}{Enter}');
  await expect.element(page.getByText('Overridden', { exact: true })).toBeVisible();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(unsaved).not.toBeInTheDocument();
  const override = token('{color.blue.400}');
  // The change carries its mode, so it lands in the overlay, and the base layer keeps
  // `{color.white}`. That is the value that the reset below brings back.
  expect(written).toEqual([{ layer: 'semantic', mode: 'dark', path: 'surface.page', value: override }]);

  await page.getByRole('button', { name: 'Reset surface.page to inherit from the default mode' }).click();
  await expect.element(value('surface.page')).toHaveTextContent('{color.white}');
});

// The lines are meant to be pasted, so they depend on what the file has: with no settings for
// tokens they begin with the key `tokens:`, otherwise they are just the indented part that belongs
// under it. The text is compared with its line breaks and indents, which carry meaning in YAML.
test.each([
  ['a file without a word of tokens', false, 'tokens:\n  modes:\n    contexts: [light, dark]'],
  ['other settings', true, '  modes:\n    contexts: [light, dark]'],
])('tokens without modes come with the lines that make a dark one, for %s', async (_, hasSettings, lines) => {
  const layers = Object.keys(DOCUMENTS).map((id) => ({ id, label: id, shared: id === 'primitive' }));
  const layout = { layers, brandsLocked: false, notes: [], hasSettings };
  serve(DOCUMENTS, {}, { readTokenFiles: () => ({ layers: DOCUMENTS, layout }) });
  await open();
  await page.getByRole('button', { name: 'Dark mode…' }).click();
  expect(page.getByRole('dialog').element().querySelector('pre')?.textContent).toBe(lines);
});

test('the generator says that it works in the default mode, and begins only there', async () => {
  serve();
  await open();
  // Choosing `dark` first is what gives the test its point: the generator names `light` all the
  // same, and starting a run has to switch the page back to it.
  await page.getByLabelText('Token mode').selectOptions('dark');
  await page.getByRole('button', { name: 'AI Generate' }).click();
  await expect.element(generator.getByText(/^The AI works in the “light” mode/)).toBeVisible();
  await generator.getByRole('textbox').fill('Warmer');
  await generator.getByRole('button', { name: 'Generate Tokens' }).click();
  await expect.element(page.getByLabelText('Token mode')).toHaveValue('light');
});

test('a new token has to have a place of its own, and comes into sight', async () => {
  const many = Object.fromEntries(Array.from({ length: 500 }, (_, index) => [`c${index}`, token('#000000')]));
  serve({ primitive: { color: many } });
  const host = await open();
  // Of 500 tokens only the rows near the visible part are in the document. A token further down
  // therefore has no element until the list is scrolled to it, which is why a new one has to be
  // brought into sight.
  expect(host.querySelectorAll('.token-row').length).toBeLessThan(60);
  await page.getByRole('button', { name: 'Add token' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByLabelText('Value').fill('#ff0000');
  await dialog.getByLabelText('Name').fill('c7');
  await expect.element(dialog.getByText('There is already a token "color.c7".')).toBeVisible();
  await expect.element(dialog.getByRole('button', { name: 'Add token' })).toBeDisabled();
  await dialog.getByLabelText('Name').fill('brand');
  await userEvent.keyboard('{Enter}');
  await expect.element(value('color.brand')).toBeInViewport();

  // The search still says `brand` when `space.sm` is added, and that path does not match it. The
  // new token must come into view nevertheless, so neither the search nor the open category may
  // hide it.
  await page.getByRole('searchbox', { name: 'Search tokens' }).fill('brand');
  await page.getByRole('button', { name: 'New category' }).click();
  await userEvent.keyboard('space.sm{Tab}8px{Enter}');
  await expect.element(value('space.sm')).toBeInViewport();
});

test('a value being typed stays when its row is scrolled out of sight and the files are read again', async () => {
  const many = Object.fromEntries(Array.from({ length: 500 }, (_, index) => [`c${index}`, token('#000000')]));
  serve({ primitive: { color: many } });
  const ready = vi.fn<(handle: TokenManagerHandle) => void>();
  const host = await open({ onHandleReady: ready });
  await value('color.c1').click();
  await userEvent.keyboard('#123');
  const rows = host.querySelector('.token-rows') as HTMLElement;
  rows.scrollTop = rows.scrollHeight;
  // Seeing the last row shows that the list has really moved, and so that the row being edited is
  // out of the rendered part.
  await expect.element(value('color.c499')).toBeVisible();
  await ready.mock.calls[0]?.[0].refresh();
  // Typing goes on without another click. `#123` and `456` make one value only if the field has
  // kept its text and the focus through both the scrolling and the reading of the files.
  await userEvent.keyboard('456{Enter}');
  rows.scrollTop = 0;
  await expect.element(value('color.c1')).toHaveTextContent('#123456');
});

test('who comes back to the window sees what others did to the files meanwhile', async () => {
  serve();
  await open();
  const comeBack = () => window.dispatchEvent(new Event('focus'));
  const desk = window.loomDesk as { invoke: (name: string, argument?: unknown) => Promise<unknown> };
  const { invoke } = desk;
  // Makes the next reading fail, as when a file is caught in the middle of being written. The
  // error is shown, and the page has to recover on a later return of the focus.
  desk.invoke = async () => Promise.reject(new Error('Half written'));
  comeBack();
  await expect.element(page.getByText('Half written')).toBeVisible();
  desk.invoke = invoke;
  // Uses the saved function directly, past the page, so the files change as if another program had
  // written them. The page learns of it only from the `focus` event that follows.
  await invoke('writeTokenLayer', { changes: [{ layer: 'primitive', path: 'color.red', value: token('#f00') }] });
  comeBack();
  await expect.element(value('color.red')).toBeVisible();
  await expect.element(page.getByText('Half written')).not.toBeInTheDocument();
});

test('another brand is shown only after the user agreed to lose what is unsaved', async () => {
  const written = serve();
  await open();
  await value('color.white').click();
  await userEvent.keyboard('#eee{Enter}');
  const brand = page.getByLabelText('Brand');
  await brand.selectOptions('meadow');
  const question = page.getByText('You have unsaved edits. Switching brands will discard them. Continue?');
  await expect.element(question).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(question).not.toBeInTheDocument();
  // Escape keeps everything: no switch was written and the one change is still there. After
  // agreeing, `written` holds the name of the brand alone, so the discarded edit was not saved on
  // the way.
  expect([written, unsaved.elements().length]).toEqual([[], 1]);

  await brand.selectOptions('meadow');
  await page.getByRole('button', { name: 'Discard and continue' }).click();
  await expect.element(brand).toHaveValue('meadow');
  expect([written, unsaved.elements().length]).toEqual([['meadow'], 0]);
});

test('variables of a Figma file are shown before they are imported', async () => {
  serve();
  const plugin = { connected: false, fileName: null, pendingRequest: { id: 'a' } as object | null };
  // Holds the same `plugin` object, so changing `plugin.pendingRequest` later changes what the
  // next status answers. The test moves through its three states like that, without mounting
  // again.
  const status = { connected: false, plugin, mcp: { connected: false } };
  const figma = {
    figmaAuthStatus: async () => status,
    // The address that was passed becomes the name of a variable, so finding it in the list shows
    // that the right one was asked for. The kinds go by the values: both first entries are of type
    // `STRING`, yet one counts as a color and the other as typography.
    extractFigmaVariables: async (url?: string) => ({
      [url ?? '']: { value: '#2563eb', resolvedType: 'STRING' },
      'type/body': { value: 'Font(family: "Inter")', resolvedType: 'STRING' },
      'space/4': { value: '16', resolvedType: 'FLOAT' },
    }),
  };
  await open({ figma });
  await page.getByRole('button', { name: 'Import from Figma' }).click();
  const waiting = page.getByText(/^The Corvalen plugin in Figma waits for your permission\./);
  await expect.element(waiting).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Open the settings' })).toBeVisible();
  plugin.pendingRequest = null;
  const address = 'https://www.figma.com/design/a1/Harbour';
  await userEvent.keyboard(`${address}{Enter}`);
  await expect.element(page.getByText(/^Figma is not connected\./)).toBeVisible();
  status.connected = true;
  await page.getByRole('button', { name: 'Fetch' }).click();
  await expect.element(page.getByText('Found 3 variables · 1 colors · 1 typography · 1 other')).toBeVisible();
  await expect.element(page.getByText(address)).toBeVisible();
  await page.getByRole('button', { name: 'Import via AI' }).click();
  await expect.element(generator.getByText(/Figma Variables \(3 total\):/)).toBeVisible();
});

const turnedDown = refusalOf({ line: 'make tokens', key: 'tokens.build', file: 'corvalen.yml', cwd: '/' });

// Only the first case is handed to the AI: a fault in the tokens of a saved state. Changing tokens
// can't help against a refused command or a font file that is absent, and with unsaved edits the
// files are not what the user sees. Those three have to show the reason as an alert and leave the
// generator closed.
test.each([
  ['the brand bar', 'color.blu is missing', true, true],
  ['the brand bar, with a command that was turned down,', turnedDown, true, false],
  ['the brand bar, for want of a font file,', 'Missing font source: fonts/a.woff2', true, false],
  ['the unsaved changes', 'color.blu is missing', false, false],
])('a build from %s fails', async (_, reason, isSaved, isRepaired) => {
  const rebuildTokens = () => Promise.reject(new Error(reason));
  serve(DOCUMENTS, {}, { rebuildTokens });
  await open();
  if (!isSaved) {
    await value('color.white').click();
    await userEvent.keyboard('#fefefe{Enter}');
  }
  await page.getByRole('button', { name: 'Build', exact: true }).click();
  if (isRepaired) {
    const request = 'Heal the current token files. The latest build failed with: color.blu is missing';
    await expect.element(generator.getByText(request)).toBeVisible();
    // The agent writes to whichever brand is active.
    await expect.element(page.getByLabelText('Brand', { exact: true })).toBeDisabled();
    await generator.getByRole('button', { name: 'Stop' }).click();
    await expect.element(page.getByLabelText('Brand', { exact: true })).toBeEnabled();
  } else {
    await expect.element(page.getByRole('alert')).toHaveTextContent(reason);
    expect(generator.elements()).toEqual([]);
  }
});

test('the list is one stop of the Tab key, and the arrows lead through it', async () => {
  serve();
  await open();
  // Counts the buttons that Tab can reach. Exactly one may have `tabIndex` 0, and the arrows move
  // that place along with the focus, so hundreds of rows cost a single press of Tab.
  const stops = () =>
    [...document.querySelectorAll<HTMLElement>('.token-rows button')].filter((one) => one.tabIndex === 0);
  expect(stops()).toHaveLength(1);
  stops()[0]?.focus();
  const at = () => document.activeElement?.getAttribute('aria-label');
  const first = at();
  await userEvent.keyboard('{ArrowDown}');
  const second = at();
  expect(second).not.toBe(first);
  await userEvent.keyboard('{ArrowRight}');
  expect(at()).toMatch(/^Delete token/);
  await userEvent.keyboard('{ArrowLeft}{ArrowUp}');
  expect(at()).toBe(first);
  // Goes to the end of the list and then out of it with one Tab. The list must keep one stop
  // afterwards, or there would be no way back in by keyboard.
  await userEvent.keyboard('{End}{Tab}');
  expect(document.activeElement?.closest('.token-rows')).toBeNull();
  expect(stops()).toHaveLength(1);
});

test('what was asked for is still there after a run that was stopped', async () => {
  serve();
  const onFirstRun = vi.fn();
  const data = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';
  await open({ firstRun: { prompt: 'Calm', images: [{ media_type: 'image/png', data }] }, onFirstRun });
  // “Stop” is there without any press on a button, since `firstRun` begins by itself. The stream
  // never settles, so the run lasts until it is stopped.
  await generator.getByRole('button', { name: 'Stop' }).click();
  const description = generator.getByRole('textbox');
  await expect.element(description).toHaveValue('Calm');
  await expect.element(generator.getByRole('img', { name: 'Image 1' })).toBeVisible();
  await description.fill('Calm and warm');
  await generator.getByRole('button', { name: 'Generate Tokens' }).click();
  await generator.getByRole('button', { name: 'Stop' }).click();
  await expect.element(description).toHaveValue('Calm and warm');
  // The second run was started by hand and does not count as a first one.
  expect(onFirstRun).toHaveBeenCalledOnce();
});

test('the look that the provider refused is offered again, until it is matched or given up', async () => {
  const drop = vi.fn();
  const startAgentStream = () => Promise.reject(new Error('API error 401: invalid key'));
  // `undefined` twice takes the defaults of `serve`, so only the two answers are different.
  serve(undefined, undefined, { startAgentStream, dropPendingInspiration: drop });
  await open({ firstRun: { prompt: 'Calm', images: [] } });
  await expect.element(generator.getByRole('alert')).toBeVisible();
  await page.getByRole('button', { name: 'Close AI' }).click();
  await page.getByRole('button', { name: 'AI Generate' }).click();
  await expect.element(generator.getByRole('textbox')).toHaveValue('Calm');
  // Closing the panel is not giving up: the prompt is still there on opening it again, and the
  // kept look is not dropped until “Cancel”.
  expect(drop).not.toHaveBeenCalled();
  await generator.getByRole('button', { name: 'Cancel' }).click();
  await expect.element(page.getByRole('button', { name: 'AI Generate' })).toHaveFocus();
  expect(drop).toHaveBeenCalledOnce();
});

test('the preview shows the theme of the mode at the same story, and is loaded afresh after Storybook restarted', async () => {
  serve();
  // An address of the test's own origin that answers, so the frame has something to load without a
  // Storybook.
  await open({ storybookBaseUrl: `${location.origin}/favicon.svg` });
  const address = () => (page.getByTitle('Storybook preview').element() as HTMLIFrameElement).src;
  await expect.element(page.getByTitle('Storybook preview')).toBeVisible();
  expect(address()).toMatch(/\?loomdesk_preview=0&globals=theme:light$/);
  await page.getByLabelText('Token mode').selectOptions('dark');
  await expect.poll(address).toMatch(/\?loomdesk_preview=0&globals=theme:dark&path=\/story\/components-button--sizes$/);
  // The element is kept to tell a new frame from the old one: the address alone could be the same
  // after a restart. Once the event has arrived, the old frame must have left the document.
  const frame = page.getByTitle('Storybook preview').element();
  tellOfStorybook({ type: 'status', status: 'running', platformId: 'react' });
  await expect.poll(() => frame.isConnected).toBe(false);
  await expect.element(page.getByTitle('Storybook preview')).toBeVisible();
});

test('without a component the preview says so, and shows the first one when it is there', async () => {
  serve();
  let entries = {};
  // `entries` is read at each request, so the assignment further down reaches the page at its next
  // look at the index, with no event needed. The spy is undone through `onTestFinished`, which
  // also runs if the test fails.
  const fetched = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json({ v: 5, entries }));
  onTestFinished(() => fetched.mockRestore());
  await open({ storybookBaseUrl: `${location.origin}/` });
  await expect.element(page.getByText('No components yet')).toBeVisible();
  entries = { 'components-button--docs': {} };
  await expect.element(page.getByTitle('Storybook preview')).toBeVisible();
});

test('the preview shows no other server in place of the project’s own', async () => {
  let status = 'error';
  serve(undefined, undefined, { getStorybookStatus: () => ({ status, shownStory: null }) });
  await open({ storybookBaseUrl: `${location.origin}/favicon.svg` });
  await expect.element(page.getByText('Waiting for Storybook')).toBeVisible();
  // Set before the event is sent, so that a page which asks for the status on hearing of it gets
  // the new answer. Until then the address would load, but `error` means that whatever answers
  // there is not the project's server.
  status = 'running';
  tellOfStorybook({ type: 'status', status: 'running', platformId: 'react' });
  await expect.element(page.getByTitle('Storybook preview')).toBeVisible();
});

test('the page has no accessibility faults', async () => {
  serve();
  const host = await open();
  await page.getByLabelText('Token mode').selectOptions('dark');
  await layer('semantic').click();
  await value('surface.page').click();
  await expect.element(page.getByRole('listbox')).toBeVisible();
  // The page is mounted alone here, without a main heading around it, so that one rule is switched
  // off. The first check is made with the list of references open, the second with a change made
  // and the review open, as both bring elements that are absent at rest.
  const rules = { 'page-has-heading-one': { enabled: false } };
  expect(await accessibilityFaults(host, { rules })).toEqual([]);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await page.getByRole('button', { name: 'Review' }).click();
  expect(await accessibilityFaults(host, { rules })).toEqual([]);
});
