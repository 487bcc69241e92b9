/** The components and tokens that new projects start with, on one page with each other. */
import type { ComponentType, ReactElement } from 'react';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { tokenLayersOf } from '../../common/tokens/token-layers.ts';
import { tokenPathToCssVar } from '../../common/tokens/token-names.ts';
import { valueText } from '../../common/tokens/token-notation.ts';
import { flattenTokens, type TokenDocument } from '../../common/tokens/token-tree.ts';
import { validateTokenLayers } from '../../common/tokens/token-validation.ts';
import {
  Accordion,
  AccordionContent,
  AccordionItem,
  AccordionTrigger,
} from '../../templates/components/react/Accordion/Accordion.tsx';
import { Badge } from '../../templates/components/react/Badge/Badge.tsx';
import { Button } from '../../templates/components/react/Button/Button.tsx';
import { Card } from '../../templates/components/react/Card/Card.tsx';
import { Input } from '../../templates/components/react/Input/Input.tsx';
import { Radio } from '../../templates/components/react/Radio/Radio.tsx';
import { Select } from '../../templates/components/react/Select/Select.tsx';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';

type Args = Record<string, unknown>;
interface Story {
  args?: Args;
  render?: (args: Args) => ReactElement;
}
interface StoryFile {
  default: Story & { component: ComponentType<Args> };
  [story: string]: Story;
}

/**
 * Not eager, so a story file is loaded by the test that needs it. The paths serve as the names of
 * those tests.
 */
const stories = import.meta.glob<StoryFile>('../../templates/components/react/*/*.stories.tsx');
const layers = import.meta.glob<TokenDocument>('../../templates/tokens/default/*.tokens.json', {
  eager: true,
  import: 'default',
});
const componentTokens = import.meta.glob<TokenDocument>('../../templates/components/react/*/tokens.json', {
  eager: true,
  import: 'default',
});
/**
 * Read as raw text and not run, to search the sources for the properties they use.
 */
const texts = import.meta.glob<string>('../../templates/components/react/*/*.{css,tsx}', {
  eager: true,
  query: '?raw',
  import: 'default',
});

const layer = (id: string) => layers[`../../templates/tokens/default/${id}.tokens.json`] as TokenDocument;
const primitive = layer('primitive');
const semantic = layer('semantic');
/**
 * Merges the top level only, so the token files of the components need top-level names of their
 * own; a later file replaces an equal name.
 */
const component: TokenDocument = Object.assign({}, ...Object.values(componentTokens));

const declarations = new Map(
  [primitive, semantic, component]
    .flatMap((tokens) => flattenTokens(tokens))
    .map(({ path, token }) => {
      // Turns references in braces into var() of the property for that path, also inside a longer
      // value, and leaves it to the browser to resolve them.
      const value = valueText(token.$value).replace(/\{(.+?)\}/g, (_, target) => `var(${tokenPathToCssVar(target)})`);
      return [tokenPathToCssVar(path), value];
    }),
);

// The components take sizes and colors from these properties, so the tests that measure or compare
// pictures need them on the page first. The sheet stays for the rest of the file.
beforeAll(() => {
  const stylesheet = new CSSStyleSheet();
  const body = [...declarations].map(([name, value]) => `${name}: ${value};`).join('\n');
  stylesheet.replaceSync(`:root { ${body} }`);
  document.adoptedStyleSheets.push(stylesheet);
});

test('the token layers hold together', () => {
  expect(validateTokenLayers(tokenLayersOf({ primitive, semantic, component })).errors).toEqual([]);
});

test('the components read no property without a token', () => {
  // The lookbehind keeps just the name that follows "var(".
  const read = Object.values(texts).flatMap((text) => text.match(/(?<=var\()--[\w-]+/g) ?? []);
  // Guards the next check, which would pass on an empty list if the pattern or the paths stopped
  // matching.
  expect(read.length).toBeGreaterThan(200);
  expect(read.filter((name) => !declarations.has(name))).toEqual([]);
});

test('controls that stand in one row are equally tall, as are links that look like buttons', () => {
  const { host } = mount(
    <>
      <Button>Save</Button>
      <Button variant="secondary">Save</Button>
      <Card title="Trip" cta={{ text: 'Save', href: '#', variant: 'secondary' }} />
      <Input />
      <Select options={[]} />
    </>,
  );
  const controls = [...host.querySelectorAll('.button, .input__wrapper, .select__trigger')];
  // Five equal entries check the number of controls along with their height: two buttons, the link
  // of the card, the input and the select.
  expect(controls.map((control) => Math.round(control.getBoundingClientRect().height))).toEqual(Array(5).fill(40));
});

/**
 * One element can stand in several places, since React gives each place its own state.
 */
const choices = ['a', 'b', 'c', 'd', 'e'].map((value) => ({ value, label: value }));
const select = <Select options={choices} />;

test.each([
  [
    'card',
    <div key="card">
      <Card variant="elevated" title="Tea" footer={select} />
      <Card variant="elevated" title="Coffee" footer={select} />
    </div>,
  ],
  [
    'section',
    <Accordion key="section" variant="bordered" defaultValue={['filters']}>
      <AccordionItem value="filters">
        <AccordionTrigger>Filters</AccordionTrigger>
        <AccordionContent>{select}</AccordionContent>
      </AccordionItem>
    </Accordion>,
  ],
])('the list of a select reaches out of a %s', async (_, element) => {
  const { host } = mount(element);
  await userEvent.click(page.getByRole('combobox').first());
  // Tests a point 9 pixels in from the lower left corner of each option. If a card or section
  // clips the list, or the second card lies over it, another element is found there and the option
  // counts as covered.
  const covered = [...host.querySelectorAll('.select__option')].filter((option) => {
    const { left, bottom } = option.getBoundingClientRect();
    return document.elementFromPoint(left + 9, bottom - 9) !== option;
  });
  expect(covered).toEqual([]);
});

test.each([undefined, '#'])('a long call to action stays inside a narrow card (address: %o)', (href) => {
  const { host } = mount(
    <div style={{ width: 240 }}>
      <Card title="Trip" cta={{ text: 'Create a free account and get started', href }} />
    </div>,
  );
  // Compares the right edges. They may not even be equal, so a button that just touches the edge
  // of the card fails.
  const [card, button] = ['.card', '.button'].map((one) => host.querySelector(one)?.getBoundingClientRect().right ?? 0);
  expect(button).toBeLessThan(card as number);
});

/** In black and white, since slight shades tell nothing. */
async function picture(element: HTMLElement): Promise<string> {
  const png = await page.screenshot({ element, save: false });
  const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob());
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, image.width, image.height);
  // Looks at the first of the four bytes of a pixel, its red, and writes a space above 127 and "#"
  // otherwise. A white pixel followed by a black one gives " #", and equal texts mean pictures
  // that look alike.
  return data.reduce((text, value, index) => (index % 4 === 0 ? text + (value > 127 ? ' ' : '#') : text), '');
}

test('every state looks different also where the system sets the colors', async () => {
  const force = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'forced-colors', value }] });
  await force('active');
  // The emulation belongs to the page and would outlast this test, also when it fails, and color
  // the ones after it.
  onTestFinished(async () => void (await force('none')));

  // Without transitions a picture cannot catch a state halfway. Set on the wrapper, it overrides
  // the value from the root for everything inside.
  const still = { '--transition-fast': '0s' };
  const { host, render } = mount(null);
  const seen = new Map<string, string>();
  const alike: string[] = [];
  // Successive calls with the same component keep it mounted, so focus and an open list carry
  // over. The looks at the select build on each other: Tab focuses, Enter opens, ArrowDown moves
  // on. Their order matters.
  const look = async (state: string, element: ReactElement, key?: string) => {
    render(<div style={{ ...still, height: 160 }}>{element}</div>);
    if (key) await userEvent.keyboard(key);
    const seenNow = await picture(host);
    // A picture is compared with those of all states before it, and a match names both states.
    if (seen.has(seenNow)) alike.push(`${seen.get(seenNow)} and ${state}`);
    seen.set(seenNow, state);
  };
  await look('no dot', <Badge dot invisible />);
  await look('a dot', <Badge dot />);
  await look('a free radio', <Radio name="size" value="s" checked={false} readOnly />);
  await look('a chosen radio', <Radio name="size" value="s" checked readOnly />);
  // The placeholder and both labels read the same, so a difference has to come from the state and
  // not from the words.
  const props = { placeholder: 'Same', options: ['a', 'b'].map((value) => ({ value, label: 'Same' })) };
  await look('a select', <Select {...props} />);
  await look('a select with the focus', <Select {...props} />, '{Tab}');
  await look('its first option highlighted', <Select {...props} />, '{Enter}');
  await look('its second option highlighted', <Select {...props} />, '{ArrowDown}');
  await look('its first option selected', <Select {...props} value="a" />);
  expect(alike).toEqual([]);
});

/** A component of its own, so that stories can use hooks. */
function Drawn({ meta, story }: { meta: StoryFile['default']; story: Story }) {
  // Args of the story win over those of the file, and so does its render function; without either
  // function the component is drawn with the args.
  const args = { ...meta.args, ...story.args };
  const draw = story.render ?? meta.render;
  return draw ? draw(args) : <meta.component {...args} />;
}

test.each(Object.entries(stories))('the stories in %s are accessible', async (_, load) => {
  const { default: meta, ...named } = await load();
  const { host, render } = mount(null);
  const found: string[] = [];
  for (const [name, story] of Object.entries(named)) {
    // The key makes React mount each story afresh, so that state from one does not reach the next.
    render(<Drawn key={name} meta={meta} story={story} />);
    const faults = await accessibilityFaults(host);
    // Collects the faults under the name of their story, so one run shows them all instead of
    // stopping at the first.
    found.push(...faults.map((fault) => `${name}: ${fault}`));
  }
  expect(found).toEqual([]);
});
