import { expect, it } from 'vitest';
import type { FigmaDesignContext } from '../../../common/extensions/figma.ts';
import { executeTool } from './execute-tool.ts';
import type { ToolServices } from './services.ts';
import { standInServices } from './stand-in-services.ts';

const run = async (name: string, input: object, services: Partial<ToolServices>) =>
  (await executeTool(name, { ...input }, {}, standInServices(services))).content;

/**
 * Holds only part of a design, hence the cast. The reference code is longer than the 12,000
 * characters that the tool passes on, and the screenshot has no MIME type.
 */
const design = {
  name: 'Card',
  url: 'https://figma.example/card',
  colors: [{ hex: '#0000ff' }],
  typography: [{ fontFamily: 'Inter', fontSize: 16 }],
  spacingValues: [],
  borderRadiusValues: [4, 8],
  shadows: [],
  rawContext: 'x'.repeat(20_000),
  screenshot: 'AAAA',
  screenshotNote: 'Shrunk.',
} as unknown as FigmaDesignContext;

// No token files are supplied, and the design must be described all the same, without a mapping
// report.
it('describes a design, also where the tokens cannot be read', async () => {
  const [image, text] = (await run(
    'extract_figma_design',
    { url: '' },
    {
      // Turns the address into text to show that an empty one reaches the service as undefined.
      extractFigmaDesign: async (url) => ({ ...design, url: String(url) }),
    },
  )) as [object, { text: string }];
  expect(image).toMatchObject({ source: { media_type: 'image/png', data: 'AAAA' } });
  expect(text.text).toMatch(
    /^## Figma Design: Card\nURL: undefined\n\n### Design Properties\n- Colors: #0000ff\n- Typography: Inter 16px\n- Spacing values: none detected\n- Border radii: 4px, 8px\n- Shadows: 0 shadows found\n\n### Screenshot\nShrunk\.\n/,
  );
  expect(text.text).toMatch(/\n\nx{12000}\n\n\.\.\. \(truncated\)$/);
});

// Covers answers without a result, the default file type, refused inputs and a service that
// throws. The "forget" case shows that an action outside the list gets as far as the tool's own
// switch.
it.each<[string, object, Partial<ToolServices>, string]>([
  ['figma_screenshot', {}, { figmaScreenshot: async () => ({}) }, 'Screenshot captured but no image data returned.'],
  [
    'figma_create_file',
    { name: 'Roadmap' },
    { figmaCreateNewFile: async ({ type }) => ({ result: String(type) }) },
    'design',
  ],
  [
    'figma_create_file',
    { name: 'Roadmap' },
    { figmaCreateNewFile: async () => ({ result: '' }) },
    'File "Roadmap" created.',
  ],
  ['figma_code_connect', { action: 'add_map' }, {}, 'Error: url is required'],
  [
    'figma_code_connect',
    { action: 'add_map', url: 'u' },
    {},
    'Error: component_path and component_name are required for add_map',
  ],
  ['figma_code_connect', { action: 'send_mappings', url: 'u', mappings: [] }, {}, 'Error: mappings array is required'],
  ['figma_code_connect', { action: 'forget', url: 'u' }, {}, 'Unknown code connect action: forget'],
  ['figma_whoami', {}, {}, "Error getting Figma user info: figmaWhoami isn't there"],
])('%s with %o', async (name, input, services, answer) => {
  expect(await run(name, input, services)).toBe(answer);
});
