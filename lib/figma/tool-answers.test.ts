/*
 * Checks how answers about a Figma file become variables, a design and a picture. The parsers get
 * plain text, and their results are compared with what a reader of that text would expect.
 * `recoverScreenshot` is handed a fake `fetch` and a fake model, so that no picture is downloaded
 * and the requests can be counted.
 */
import { expect, test, vi } from 'vitest';
import { parseDesignContext } from './design-context.ts';
import { recoverScreenshot } from './figma-asset.ts';
import { parseFigmaUrl } from './figma-link.ts';
import { parseVariableDefsResponse } from './variable-definitions.ts';

const ASSET = 'https://www.figma.com/api/mcp/asset/1';
const moved = (location: string) => new Response(null, { status: 302, headers: { location } });

test('variables are read from every form that they come in, and none are invented', () => {
  const red = { value: '#ff0000', resolvedType: 'COLOR' };
  const read = (answer: unknown) => parseVariableDefsResponse(JSON.stringify(answer));
  expect(read({ 'color/red': '#ff0000' })).toEqual({ 'color/red': red });
  expect(read({ variables: { 'color/red': '#ff0000' } })).toEqual({ 'color/red': red });
  expect(read({ data: { 'color/red': { value: '#ff0000' }, empty: {} } })).toEqual({ 'color/red': red });
  // `resolvedValue` wins over `value`, and the number 8 becomes the text '8'. The stated type
  // stays, though '8' alone would be taken for a STRING. The `{}` has no name and drops out.
  expect(
    read({ variables: [{ name: 'gap', resolvedValue: 8, value: 4, type: 'FLOAT', collectionName: 'Layout' }, {}] }),
  ).toEqual({ gap: { value: '8', resolvedType: 'FLOAT', collection: 'Layout' } });
  expect(read([{ name: 'color/red', value: '#ff0000' }, 'other'])).toEqual({ 'color/red': red });
  // All of these are valid JSON, so they must end as an empty map and never be read as lines.
  for (const none of [{ variables: [] }, { variables: {} }, { data: null }, [], {}]) expect(read(none)).toEqual({});
  expect(parseVariableDefsResponse('')).toEqual({});

  // The heading has no separator and `empty:` has no value, so neither gives a variable. A unit
  // makes `8px` a FLOAT, while the bare `8` stays a STRING.
  const lines = 'The variables\ncolor/red: #ff0000\ngap → 8px\ncount: 8\nbody: Font(family: "Inter")\nempty:';
  const types = Object.entries(parseVariableDefsResponse(lines)).map(([name, { resolvedType }]) => [
    name,
    resolvedType,
  ]);
  expect(types).toEqual([
    ['color/red', 'COLOR'],
    ['gap', 'FLOAT'],
    ['count', 'STRING'],
    ['body', 'TYPOGRAPHY'],
  ]);
});

test('a design is read from its code', () => {
  const link = 'https://www.figma.com/design/a1/Harbour-tickets?node-id=1-2';
  const code = `Card: color #0A5CD680; again rgba(10, 92, 214, 0.5); shade rgba(0,0,0,0.2)
    font-family: 'Inter', sans-serif; font-size: 14px; "fontFamily": "Lora"; fontSize: 16
    padding: 16px; margin: 0; gap: 8; border-radius: 0; corner radius 4px`;
  const design = parseDesignContext(link, code);
  // 10, 92, 214 is 0a5cd6 in hex, so the `rgba` repeats the first colour and adds none, and the
  // alpha of 1 stays. The black differs and keeps its 0.2.
  expect(design.colors.map(({ hex, a }) => [hex, a])).toEqual([
    ['#0a5cd6', 1],
    ['#000000', 0.2],
  ]);
  // The first family goes with both sizes, and Lora gets no entry. The larger size leads, though
  // the code names 14 before 16.
  expect(design.typography.map(({ fontFamily, fontSize }) => [fontFamily, fontSize])).toEqual([
    ['Inter', 16],
    ['Inter', 14],
  ]);
  // The code names no layer, so the node in the link gives the name. Both lists ascend; the margin
  // of 0 is left out of the spacing, while the radius of 0 is kept.
  expect(design).toMatchObject({ name: 'Node 1-2', spacingValues: [8, 16], borderRadiusValues: [0, 4] });
  // Without a node the name comes from the link's last part, and a size without a family makes no
  // typography.
  expect(parseDesignContext('https://www.figma.com/design/a1/Harbour-tickets', 'font-size: 14px')).toMatchObject({
    name: 'Harbour tickets',
    typography: [],
  });
  expect(parseDesignContext(link, 'name: "Ticket card"').name).toBe('Ticket card');
  // In a link to a branch, the branch's key takes the place of the file's.
  expect(parseFigmaUrl('https://www.figma.com/design/a1/branch/b2/Harbour')).toEqual({ fileKey: 'b2', nodeId: '' });
});

test('a design is read from utility classes, as Figma’s server writes them', () => {
  // The icon stands first on purpose: the name must come from the layer whose id is the link's
  // `12-34`, written `12:34` in the code, and not from the first layer found.
  const code = `function Icon() { return <div data-name="Star" data-node-id="4:5" className="size-[20px]" />; }
export default function Card() {
  return (
    <div className="bg-[var(--sds-color-background,#ffffff)] flex gap-[var(--sds-size-space-400,16px)] p-[24px] px-6 relative rounded-[var(--sds-size-radius-200,8px)] w-[320px]" data-name="Card &amp; more" data-node-id="12:34">
      <div className="font-['Open_Sans:Semi_Bold',sans-serif] font-semibold leading-[0] text-[#1e1e1e] text-[length:var(--sds-size,20px)] tracking-[-0.4px]">
        <p className="leading-[1.2] mb-0">Title</p>
      </div>
      <p className="font-['Inter:Regular',sans-serif] leading-[24px] text-[16px] rounded-tl-[4px]">Text</p>
    </div>
  );
}`;
  // `px-6` is 6 × 4 = 24 and merges with `p-[24px]`, while `mb-0` adds nothing. The first text has
  // a leading of 0, so it takes 1.2 from the paragraph inside; the second has 24 / 16 = 1.5.
  expect(parseDesignContext('https://www.figma.com/design/a1/Kit?node-id=12-34', code)).toMatchObject({
    name: 'Card & more',
    colors: [{ hex: '#ffffff' }, { hex: '#1e1e1e' }],
    spacingValues: [16, 24],
    borderRadiusValues: [4, 8],
    typography: [
      { fontFamily: 'Open Sans', fontWeight: 600, fontSize: 20, lineHeight: 1.2, letterSpacing: -0.4 },
      { fontFamily: 'Inter', fontWeight: 400, fontSize: 16, lineHeight: 1.5, letterSpacing: 0 },
    ],
  });
});

// A row holds its label, the answer's text, what `fetch` returns in turn, and the picture
// expected. An empty list of answers means that no request may be made.
test.each<[string, string, (string | Response)[], string | undefined]>([
  ['an address in prose', `The screenshot png is at ${ASSET}.`, ['png'], 'cG5n'],
  ['an address in a command', `screenshot url: curl -o a.png "${ASSET}"`, ['png'], 'cG5n'],
  ['another host', '{"image_url": "https://example.com/a.png"}', [], undefined],
  ['no encryption', `{"image_url": "${ASSET.replace('https', 'http')}"}`, [], undefined],
  ['words about neither', 'The design has a red frame.', [], undefined],
  ['a redirect to where Figma keeps its pictures', ASSET, [moved('https://pictures.example/1'), 'png'], 'cG5n'],
  ['a redirect without encryption', ASSET, [moved('http://pictures.example/1')], undefined],
  ['a redirect to this machine', ASSET, [moved('https://[::ffff:127.0.0.1]/')], undefined],
  ['a redirect to a name in the private network', ASSET, [moved('https://printer.example/')], undefined],
  ['redirects without end', ASSET, Array.from({ length: 4 }, () => moved(ASSET)), undefined],
  ['a refusal', ASSET, [new Response('gone', { status: 410 })], undefined],
  ['more than 10 MiB', ASSET, ['a'.repeat(10 * 1024 * 1024 + 1)], undefined],
])('the picture of an answer that names its address: %s', async (_, text, answers, picture) => {
  const waiting = answers.map((answer) => (typeof answer === 'string' ? new Response(answer) : answer));
  const fetch = vi.fn(async () => waiting.shift() as Response);
  // `printer.example` looks public but leads to a private address, so its row fails unless the
  // looked-up address is checked too. A host with a colon is an IPv6 address and stands for
  // itself.
  const addressesOf = async (host: string) => {
    if (host.includes(':')) return [host];
    return [host === 'printer.example' ? '192.168.0.7' : '93.184.216.34'];
  };
  // The model finds nothing here, so a picture can only come from an address that a pattern found.
  expect(await recoverScreenshot(text, { http: { fetch }, addressesOf, askModel: async () => null })).toBe(picture);
  // Shows that a refused target was never requested: those rows allow one call, for the first
  // address. The endless redirects allow four, so the fourth redirect isn't followed.
  expect(fetch).toHaveBeenCalledTimes(answers.length);
});

test('the model is asked where no pattern finds the address', async () => {
  // The text speaks of a screenshot but holds no address, so the one that is fetched can only be
  // the model's.
  const askModel = vi.fn(async () => ASSET);
  const http = { fetch: async () => new Response('png') };
  expect(await recoverScreenshot('screenshot url follows: figma, asset 1', { http, askModel })).toBe('cG5n');
  expect(askModel).toHaveBeenCalledTimes(1);
});
