/*
 * Checks the prompt text that buildPortPrompt assembles, always with vue as the target framework.
 * Each test lays a few fields over one blank source, so whatever turns up in the prompt or error
 * comes from those fields or from fixed wording. File sizes are set relative to the exported
 * budget, so the expectations hold if that number changes.
 */
import { expect, test } from 'vitest';
import type { RenderingSource } from '../../common/components/components.ts';
import { buildPortPrompt, PORT_PROMPT_BUDGET } from './port-prompt.ts';

const EMPTY: RenderingSource = {
  name: 'Tabs',
  platform: 'react',
  componentId: '',
  tsx: '',
  css: '',
  stories: '',
  spec: '',
  template: '',
  schema: '',
  platformYaml: '',
  metadata: null,
  files: [],
  packages: {},
};

function promptOf(source: Partial<RenderingSource>): string {
  // Later keys win, so a test names only what it needs. `expect.fail` throws, which is why the
  // return type can be a plain string.
  const result = buildPortPrompt({ ...EMPTY, ...source }, 'vue');
  return result.ok ? result.prompt : expect.fail(result.error);
}

/**
 * Pads with slashes up to an exact length; a `start` longer than `length` would not be cut.
 */
const file = (path: string, length: number, start = '') => ({ path, content: start.padEnd(length, '/') });

test('further files join while there is room; the imports of all are named', () => {
  // The main file leaves 10,000 characters: `first.ts` takes 8,000, `second.ts` doesn't fit, and
  // `third.ts` fills the last 2,000 exactly. `blank.ts` must be neither shown nor counted as
  // omitted.
  const prompt = promptOf({
    tsx: "import { X } from '@radix-ui/react-icons/X';\n".padEnd(PORT_PROMPT_BUDGET - 10_000, '/'),
    files: [
      file('first.ts', 8_000),
      file('second.ts', 5_000, "import gsap from 'gsap';\n"),
      file('blank.ts', 0),
      file('third.ts', 2_000),
    ],
  });
  expect(prompt.match(/^(?:===|---) .*/gm)).toEqual([
    '=== Source Component (react) ===',
    '=== Additional Source Files (react) ===',
    '--- first.ts ---',
    '--- third.ts ---',
    '--- 1 file(s) omitted to keep the prompt within size limits: second.ts ---',
  ]);
  // gsap is imported only by the omitted file, and the subpath `/X` is cut from the package name.
  expect(prompt).toMatch(/\n\nIMPORTANT: .*@radix-ui\/react-icons, gsap\b.*`install_dependency`/);
});

test('packages of another framework are never installed; those of none stay', () => {
  const names = ['lucide-react', 'date-fns', '@acme/icons'];
  const prompt = promptOf({
    tsx: names.map((name) => `import x from '${name}';`).join('\n'),
    packages: { 'lucide-react': ['react'], 'date-fns': [], '@acme/icons': ['react', 'vue'] },
  });
  expect(prompt).toMatch(/external packages: @acme\/icons, date-fns\./);
  expect(prompt).toMatch(/also uses lucide-react, .* Never install/);
});

test('the main files are whole, however long', () => {
  const css = 'a'.repeat(PORT_PROMPT_BUDGET + 1);
  const prompt = promptOf({ css, files: [file('a.ts', 1)] });
  expect(prompt).toContain(`=== Source CSS ===\n${css}\n`);
  expect(prompt).toContain('omitted to keep the prompt within size limits: a.ts ---');
});

test('the spec and the component’s identity travel along when there are any', () => {
  const alone = promptOf({ tsx: 'code' });
  expect(alone).not.toMatch(/update_spec|=== Source Spec ===|record_component_conformance|IMPORTANT/);
  const prompt = promptOf({ tsx: 'code', spec: 'name: Tabs\n', componentId: 'tabs' });
  expect(prompt).toMatch(
    /`update_spec` with it verbatim[\s\S]*`component_id` set to "tabs"[\s\S]*\n\n=== Source Spec ===\nname: Tabs\n$/,
  );
});

test('a spec alone is nothing to port from', () => {
  expect(buildPortPrompt({ ...EMPTY, spec: 'name: Tabs', css: ' \n', files: [file('a.ts', 0)] }, 'vue')).toEqual({
    ok: false,
    error: expect.stringMatching(/^Could not read any source files for "Tabs" from the "react" platform\. Check that/),
  });
});
