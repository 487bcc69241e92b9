/** Components, recipes and specs: reading and writing them whole. */

import { strangeSizes } from '../../../common/specs/size-scale.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { formatYamlProblems, validateYaml } from '../../../common/text/yaml-validation.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { listExportedComponents } from '../generated-code/exported-components.ts';
import { componentText, readConventions, recipeText, recipeTexts, rememberComponent } from './component-files.ts';
import {
  baseOfText,
  baseOfTexts,
  forgetRemoved,
  knows,
  refusedWrite,
  remember,
  rememberWritten,
} from './known-files.ts';
import type { ToolServices } from './services.ts';
import { summarizeSpec } from './spec-summary.ts';
import { refused, tool } from './tool.ts';
import { optional, text } from './tool-input.ts';

/**
 * Lets the model list, read and write components, recipes and specs through the services in its
 * context. The tools that read one component or recipe record what was read, and the writes for
 * components, recipes and specs take that record as the base that goes to the service with the new
 * text. The service either saves or answers with clashes, which become a refusal. After a save the
 * record is renewed, so that the next write starts from the newer text, and a callback tells the
 * interface. Recording conformance leans on the same record: it asks for the spec that the model
 * knows.
 */
const COMPONENT_NAME =
  'The component\'s name, exactly as its directory in the components folder is spelled (e.g. "Button", or "button" where directories are lower-case).';

export const listComponents = tool({
  name: 'list_components',
  doing: 'Looking through the components…',
  description: 'List the names of all existing components of the design system. Returns an array of names.',
  input: {},
  runsBesideOthers: true,
  explores: true,
  run: async (_, { services }) => JSON.stringify(await services.listComponents()),
});

export const listComponentsSummary = tool({
  name: 'list_components_summary',
  doing: 'Looking through the components…',
  description:
    'List the existing components with their descriptions, key props and any sub-components exported beside them. Use it early when you generate a component or refactor a composition, so that you compose existing atoms and molecules instead of re-implementing them. It is cheaper than reading every component.',
  input: {},
  runsBesideOthers: true,
  explores: true,
  run: async (_, { services }) => {
    const names = await services.listComponents();
    // The components are read side by side, yet the summaries keep the order of `names`. One
    // unreadable component can't fail the list, because `summarize` catches its read.
    return JSON.stringify(await Promise.all(names.map((name) => summarize(name, services))));
  },
});

/**
 * A component whose files can't be read still gets an entry, made from two empty texts.
 * `subComponents` comes after the spread, so the exports found in the source would win over a
 * field of that name from the spec.
 */
async function summarize(name: string, { readComponent }: ToolServices) {
  const files = await readComponent(name).catch(() => ({ spec: '', tsx: '' }));
  return { name, ...summarizeSpec(files.spec), subComponents: listExportedComponents(files.tsx, name) };
}

export const listRecipes = tool({
  name: 'list_recipes',
  doing: 'Looking through the recipes…',
  description:
    "List the active platform's recipes: compositions that are not exported and exist only in Storybook, such as full-page mock-ups, flows and layout examples.",
  input: {},
  run: async (_, { services }) => JSON.stringify(await services.listRecipes()),
});

export const readRecipe = tool({
  name: 'read_recipe',
  doing: 'Reading a recipe…',
  description: 'Read an existing recipe: its source, styles, stories and recipe YAML.',
  input: { name: text("The recipe's name, exactly as its directory in the recipes folder is spelled.") },
  run: async ({ name }, context) => {
    const { services } = context;
    // Whatever keeps the recipe from being read becomes null here, and the model is told that it
    // wasn't found.
    const [files, conventions] = await Promise.all([
      services.readRecipe(name).catch(() => null),
      readConventions(services),
    ]);
    // Also runs after a failed read and then passes null on instead of texts, so the record hears
    // of both outcomes.
    remember(context, ['recipe', name], files && recipeTexts(files));
    return files ? recipeText(files, conventions) : refused(`Error: recipe "${name}" not found`);
  },
});

export const readComponent = tool({
  name: 'read_component',
  doing: 'Reading a component…',
  description:
    "Read the files of an existing component: source, styles, stories, template, schema and spec YAML. The file extensions follow the active platform's conventions.",
  input: { name: text(COMPONENT_NAME) },
  verifies: true,
  runsBesideOthers: true,
  explores: true,
  // Like `readRecipe`, it turns a failed read into null, reports that to the record too, and only
  // then answers. The conventions are read alongside, since `componentText` needs them to lay out
  // the files.
  run: async ({ name }, context) => {
    const { services } = context;
    const [files, conventions] = await Promise.all([
      services.readComponent(name).catch(() => null),
      readConventions(services),
    ]);
    rememberComponent(context, name, files);
    return files ? componentText(files, conventions) : refused(`Error: component "${name}" not found`);
  },
});

export const writeComponent = tool({
  name: 'write_component',
  doing: 'Writing the component…',
  writes: true,
  description:
    "Write a component's files, creating or overwriting its directory. `tsx` carries the main source file, whatever its real extension is. Only the files that you pass are written; those that you leave out stay as they are. A component that exists already has to be read first.",
  input: {
    name: text(COMPONENT_NAME),
    tsx: text("The full source of the component (JS, TS or TSX, as the platform's conventions say)."),
    css: optional(
      text(
        "The full stylesheet (CSS or SCSS, as the platform's conventions say), with CSS custom properties only. Class names follow BEM, unless the conventions declare another styling approach.",
      ),
    ),
    stories: optional(text('The full Storybook stories file.')),
    template: optional(
      text(
        'The full template file (Mustache or Handlebars, for instance). Only where the platform defines `templatePattern`.',
      ),
    ),
    schema: optional(
      text(
        'The full schema or data-definition file (a JSON schema, for instance). Only where the platform defines `schemaPattern`.',
      ),
    ),
  },
  edits: ['name', 'componentName'],
  failure: 'Error writing component: ',
  // `css` and `stories` default to an empty string for the sake of the callback at the end, which
  // gets a string for both. The service gets undefined for them instead, so a file that was left
  // out isn't overwritten with nothing.
  run: async ({ name, tsx, css = '', stories = '', template, schema }, context) => {
    const { services, callbacks } = context;
    const thing = ['component', name] as const;
    // The service takes an empty one for none.
    const [style, storyFile] = [css || undefined, stories || undefined];
    // An empty template or schema counts as left out as well. `tsx` is passed on as it came.
    const texts = { tsx, css: style, stories: storyFile, template: template || undefined, schema: schema || undefined };
    // Has to come before the base is taken. The base is drawn from what is known of the component,
    // so whatever is forgotten here must be gone by then.
    await forgetRemoved(context, thing, () => services.readComponent(name));
    // These names match the keys of `texts`. The spec isn't among them: it is recorded under a key
    // of its own, `['spec', name]`, and goes to the service separately as `knownSpec`.
    const base = baseOfTexts(context, thing, ['tsx', 'css', 'stories', 'template', 'schema']);
    const knownSpec = baseOfText(context, ['spec', name]);
    const saved = await services.writeComponentFiles({ name, ...texts, base, knownSpec });
    // A clash ends the run here: the record isn't renewed and the interface isn't told of a write.
    if (!saved.ok) return refused(refusedWrite(context, thing, saved.clashes));
    // Takes both what the model sent and what the service reports in `saved.now`, since the two
    // can differ. What it returns is added to the answer.
    const news = rememberWritten(context, thing, texts, saved.now);
    callbacks.onComponentWritten?.(name, tsx, css, stories);
    // Empty news adds nothing, not even the full stop that would part it from the path.
    return `Component written to ${saved.path}${news && `.${news}`}`;
  },
});

export const writeRecipe = tool({
  name: 'write_recipe',
  doing: 'Writing the recipe…',
  writes: true,
  description:
    "Write a recipe's files: source, styles, stories and recipe YAML. Recipes demonstrate compositions and full pages in Storybook; they are never exported from the design-system package.",
  input: {
    name: text(
      'The recipe\'s name, exactly as its directory in the recipes folder is spelled. PascalCase on React, Vue and Svelte platforms (e.g. "CheckoutPage").',
    ),
    tsx: text(
      'The full source of the recipe (JS, TS, TSX, Svelte, Vue or Lit, by platform). The main source goes here on every platform, not only on React.',
    ),
    css: optional(
      text(
        "The full stylesheet, with design tokens and class names of the recipe's own. No component tokens, unless the recipe exposes a reusable component.",
      ),
    ),
    stories: text(
      'The full stories file. Its Storybook title must be "Recipes/{RecipeName}", so that the preview finds it among the recipes.',
    ),
    spec: text(
      'The recipe YAML: intent, the components that it includes, scenarios, sample content, and that it is not exported.',
    ),
  },
  failure: 'Error writing recipe: ',
  run: async ({ name, tsx, css, stories, spec }, context) => {
    const { services, callbacks } = context;
    // The YAML is checked before anything else, so a broken spec also holds back the source,
    // styles and stories. Otherwise the recipe could end up half written, and the message below
    // would be untrue.
    const problems = validateYaml(spec, { requireMapping: true });
    if (problems.length > 0) {
      const report = formatYamlProblems(`The recipe spec for "${name}"`, problems);
      return refused(`${report}\nNothing was written. Fix the YAML and call write_recipe again.`);
    }
    const thing = ['recipe', name] as const;
    // Unlike in `writeComponent`, the stylesheet goes to the service just as the model gave it.
    // Only the callback gets an empty string in place of a missing one.
    const texts = { tsx, css, stories, spec };
    await forgetRemoved(context, thing, () => services.readRecipe(name));
    // A recipe's spec is one of its own texts, under the recipe's key, and so shares its base with
    // the source. A component's spec is kept apart.
    const base = baseOfTexts(context, thing, ['tsx', 'css', 'stories', 'spec']);
    const saved = await services.writeRecipeFiles({ name, ...texts, base });
    if (!saved.ok) return refused(refusedWrite(context, thing, saved.clashes));
    const news = rememberWritten(context, thing, texts, saved.now);
    callbacks.onRecipeWritten?.(name, tsx, css ?? '', stories, spec);
    return `Recipe written to ${saved.path}. Recipe spec written to ${saved.specPath}.${news}`;
  },
});

export const recordComponentConformance = tool({
  name: 'record_component_conformance',
  doing: 'Noting how well the component conforms…',
  writes: true,
  description:
    'Create or update the .corvalen.json conformance record of an existing component of the active platform: it then says that the component conforms to the current shared spec. Use it when you have compared the component with the whole spec and it has all that the spec says, never after a change that had nothing to do with the spec. A deviation that consumers can see goes into the record first, as approved: false, for the user to approve.',
  input: {
    name: text(COMPONENT_NAME),
    component_id: optional(
      text(
        'The shared component that this implementation renders. Pass it when you port a component from another platform, so that both implementations count as one component. Leave it out for a component that originates here.',
      ),
    ),
  },
  failure: 'Error recording conformance metadata: ',
  run: async ({ name, component_id }, context) => {
    const { services } = context;
    const { id } = await services.getPlatformConventions();
    // Decides where the spec is looked up a second time. With the name "Btn" and the id "Button",
    // the spec known as "Button" counts if none is known as "Btn". Without an id, the second
    // lookup only repeats the first.
    const componentId = typeof component_id === 'string' ? component_id : undefined;
    // A port may give the component another name than its spec has.
    const knownSpec = baseOfText(context, ['spec', name]) || baseOfText(context, ['spec', componentId ?? name]);
    // The disk is read only if no spec is known under either name. A component whose spec is blank
    // passes, as there is nothing to compare it with; one that has a spec is refused. If this read
    // fails, the run ends before anything is recorded.
    if (knownSpec === '' && (await services.readComponent(name)).spec.trim() !== '') {
      return refused(
        `Error: you haven't read the spec of "${name}". Nothing was recorded. Read the component, and compare it with its spec first.`,
      );
    }
    // The spec that the model knows goes along, so the service learns which text the comparison
    // was based on.
    const { path } = await services.recordComponentConformance(id, name, componentId, knownSpec);
    return `Conformance metadata recorded for "${name}" at ${path}.`;
  },
});

export const updateSpec = tool({
  name: 'update_spec',
  doing: 'Writing the spec…',
  writes: true,
  description:
    'Save or update the YAML spec of the component that you are creating or changing. The spec is kept, shown to the user, and there for later iterations.',
  input: {
    name: text("The component's name in PascalCase."),
    yaml: text('The full YAML spec.'),
  },
  run: async ({ name, yaml }, context) => {
    const { services, callbacks } = context;
    // Comes before the base is looked up and before any write, so YAML with problems changes
    // neither the file nor the record.
    const problems = validateYaml(yaml, { requireMapping: true });
    if (problems.length > 0) {
      const report = formatYamlProblems(`The spec for "${name}"`, problems);
      return refused(`${report}\nNothing was saved. Fix the YAML and call update_spec again.`);
    }
    const base = baseOfText(context, ['spec', name]);
    // A port under another name hands on its spec, which others may have changed by now: it would become a second one.
    const spec = readYamlRecord(yaml);
    // Say that the spec of "Button" is known and the model saves the same one for its port "Btn".
    // Nothing is known under "Btn", so the base is empty, and the values match: nothing is
    // written. Parsed values are compared, so another layout of the YAML makes no difference. Once
    // a spec is known under the name itself, the write goes ahead even if the text is the same.
    const isHandedOn = base === '' && knows(context, 'spec', (known) => isSameValue(readYamlRecord(known), spec));
    const saved = isHandedOn ? { ok: true as const } : await services.writeSpec(name, yaml, base);
    if (!saved.ok) return refused(`${refusedWrite(context, ['spec', name])}\n${saved.clashes.join('\n')}`);
    // `now` is set where the file holds something other than what was sent; without it, the sent
    // text counts as the file's.
    const inFile = saved.now ?? yaml;
    // What others have added the model hasn't seen.
    remember(context, ['spec', name], yaml);
    // The interface gets the text of the file, with the changes of others, while the record above
    // keeps only what the model wrote itself.
    callbacks.onSpecUpdated?.(name, inFile, saved.followedOn);
    // The spec is saved by now, so unreadable guidance mustn't fail the call. It only leaves the
    // size check without the project's own sizes.
    const { guidance } = await services.readSystemGuidance().catch(() => ({ guidance: null }));
    // Parts that don't apply are false or empty and drop out before joining. The sizes are checked
    // in the text of the file, so those that others have added count too.
    return [
      `Spec for "${name}" saved.`,
      inFile !== yaml && 'It also holds what others have changed meanwhile.',
      strangeSizes(readYamlRecord(inFile), guidance?.conventions?.sizes),
    ]
      .filter(Boolean)
      .join(' ');
  },
});
