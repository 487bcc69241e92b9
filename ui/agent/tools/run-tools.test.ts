/*
 * Checks how toolsOfRun turns the settings of a run into the tool definitions that a model is
 * offered. All cases but the last go through choose, which lays the settings of interest over a
 * permissive default, and then look at names, layer choices or schemas in the result. Names are
 * compared as one joined string, so the order of the tools counts as much as their presence. The
 * last case reads input schemas straight from the catalogue.
 */
import { expect, it, vi } from 'vitest';
import type { ToolDefinition } from '../../../common/agent/model-messages.ts';
import { componentAgentTools, findTool, tokenAgentTools } from './catalogue.ts';
import { type ToolChoice, toolsOfRun } from './run-tools.ts';

/**
 * The defaults switch nothing off, so a case names just the setting whose effect it tests. An
 * empty platformYaml makes toolsOfRun fall back to DEFAULT_FRAMEWORK.
 */
const choose = (choice: Partial<ToolChoice> = {}) =>
  toolsOfRun({ disabledFeatures: [], platformYaml: '', figmaAccounts: true, pluginTools: [], ...choice });
const names = (tools: readonly ToolDefinition[]) => tools.map(({ name }) => name).join(' ');
const catalogue = componentAgentTools.map(({ definition }) => definition);
/** What a run offers beside the tools that come with the studio. */
const added = ({ tools }: ReturnType<typeof choose>) => tools.filter(({ name }) => !findTool(name));
/**
 * The cast lets a test read the enum without checks: a tool that is absent or has no layer input
 * makes the helper throw, which fails the test.
 */
const layersOf = (tools: ToolDefinition[], name: string) => {
  const schema = tools.find((tool) => tool.name === name)?.input_schema as {
    properties: { layer: { enum: string[] } };
  };
  return schema.properties.layer.enum;
};

it('offers the whole catalogue and the accessibility audit where nothing is switched off', () => {
  const { tools, exploring, auditIds } = choose();
  expect(names(tools)).toBe(`${names(catalogue)} check_accessibility`);
  // Exploration tools are picked from the run's own tools before audits and plugin tools are
  // added, so check_accessibility isn't among them.
  expect(names(exploring)).toBe(
    'list_components list_components_summary read_component read_tokens read_spec_schema read_platform_conventions read_token_files read_file list_directory',
  );
  expect([...auditIds]).toEqual(['check_accessibility']);
  expect(names(tokenAgentTools)).toBe(
    'read_token_files write_token present_questionnaire delete_token write_token_layer rebuild_tokens',
  );
});

const TOKEN_TOOLS =
  'read_tokens read_token_files write_token delete_token import_figma_tokens write_token_layer rebuild_tokens';

// The third entry lists the catalogue tools that must be gone, in catalogue order. A feature name
// that matches no tool, or a tool without a feature, takes nothing away.
it.each<[string, Partial<ToolChoice>, missing: string]>([
  ['token management off', { disabledFeatures: ['token-management', 'telepathy'] }, TOKEN_TOOLS],
  [
    'every other feature off',
    { disabledFeatures: ['composition-validation', 'scaffold', 'git', 'visual-testing', 'scripts'] },
    'validate_composition install_dependency screenshot_component query_dom git_command run_script',
  ],
  ['a framework that has no rules of composition', { platformYaml: 'framework: vue\n' }, 'validate_composition'],
  [
    'no Figma accounts',
    { figmaAccounts: false },
    'search_figma_library figma_code_connect create_figma_rules figma_write_canvas figma_generate_design figma_create_file figma_whoami',
  ],
])('with %s goes without the tools for it', (_, choice, missing) => {
  const { tools, exploring } = choose(choice);
  // Splitting into whole names matters: write_token is also the beginning of write_token_layer, so
  // a plain text search would find it where it is gone.
  const isMissing = ({ name }: ToolDefinition) => !names(tools).split(' ').includes(name);
  expect(names(catalogue.filter(isMissing))).toBe(missing);
  // toolsOfRun filters the exploring list before it drops the Figma tools, so this also proves
  // that none of those is an exploration tool.
  expect(exploring.filter(isMissing)).toEqual([]);
});

it("names the project's own token layers", () => {
  const { tools } = choose({ tokenLayers: ['base', 'brand'] });
  // The "all" choice is put back after the project's layers because this tool's enum had it;
  // write_token_layer had none and gets none.
  expect(layersOf(tools, 'read_token_files')).toEqual(['base', 'brand', 'all']);
  expect(layersOf(tools, 'write_token_layer')).toEqual(['base', 'brand']);
  // The token agent's list doesn't pass through toolsOfRun, so it keeps the usual three layers.
  expect(layersOf(tokenAgentTools, 'write_token')).toEqual(['primitive', 'semantic', 'component']);
  expect(choose({ tokenLayers: ['primitive', 'semantic', 'component'] }).tools).toEqual(choose().tools);
});

it('adds audits and plugin tools only under names that a model takes', () => {
  // Silences the expected warnings and counts them.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const plugin = (name: string, description = ''): ToolDefinition => ({ name, description, input_schema: {} });
  const run = choose({
    platformYaml: 'audits: [{ id: contrast, description: Ours }, { id: read_file }, { id: "dark mode" }]',
    pluginTools: [
      plugin('acme__lint', '[Acme] Lints'),
      plugin('acme__lint'),
      plugin('acme.tools__lint'),
      plugin('acme__files/read'),
      plugin(`acme__${'x'.repeat(60)}`),
      plugin('acme__plain'),
    ],
  });
  expect(added(run)).toMatchObject([
    { name: 'contrast', description: 'Ours' },
    { name: 'check_accessibility' },
    { name: 'acme__lint', description: '[Acme] Lints', input_schema: { type: 'object', properties: {} } },
    { name: 'acme__plain', description: 'acme__plain' },
  ]);
  expect([...run.auditIds]).toEqual(['contrast', 'check_accessibility']);
  // Two audits go: read_file is a catalogue tool and "dark mode" has a space. Four plugin tools
  // go: the second acme__lint, the names with a dot and a slash, and the one of 6 + 60 = 66
  // characters, over the limit of 64.
  expect(warn).toHaveBeenCalledTimes(6);
  warn.mockRestore();
});

it('keeps the definitions that a plugin tool refers to, and nothing else beside its properties', () => {
  const schema = {
    $schema: 'https://json-schema.org/draft/2020-12/schema',
    properties: { rule: { $ref: '#/$defs/rule' } },
    required: ['rule'],
    $defs: { rule: { items: { $ref: '#/definitions/name' } } },
    definitions: { name: { type: 'string' } },
    additionalProperties: false,
  };
  const pluginTools = [
    { name: 'acme__lint', input_schema: schema },
    { name: 'acme__plain', input_schema: { ...schema, properties: {} } },
  ];
  // The skipped first entry is check_accessibility, which a run has even with an empty platform
  // text.
  const [, first, second] = added(choose({ pluginTools }));
  const { properties, required, $defs, definitions } = schema;
  // The properties refer to $defs, and $defs in turn to definitions, so both stay; $schema and
  // additionalProperties go.
  expect(first?.input_schema).toEqual({ type: 'object', properties, required, $defs, definitions });
  // With no properties nothing refers to the definitions, so both are dropped, while the required
  // list is passed on as it was.
  expect(second?.input_schema).toEqual({ type: 'object', properties: {}, required });
});

it('tells the model what a tool takes, and what of it is needed', () => {
  const schemaOf = (name: string) =>
    componentAgentTools.find(({ definition }) => definition.name === name)?.definition.input_schema;
  // Matches any string, so descriptions can be reworded without touching this test.
  const description = expect.any(String);
  const text = { type: 'string', description };
  expect(schemaOf('write_token')).toEqual({
    type: 'object',
    properties: {
      layer: { ...text, enum: ['primitive', 'semantic', 'component'] },
      path: text,
      token: {
        type: 'object',
        description,
        properties: { $value: { type: ['string', 'number'], description }, $type: text, $description: text },
        required: ['$value'],
      },
    },
    required: ['layer', 'path', 'token'],
  });
  // An optional input is still described but not listed as required.
  expect(schemaOf('list_directory')).toEqual({ type: 'object', properties: { path: text } });
  expect(schemaOf('list_components')).toEqual({ type: 'object', properties: {} });
});
