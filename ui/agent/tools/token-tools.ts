/*
 * Defines the tools through which an agent reads, writes, deletes and rebuilds the tokens of a
 * project. The readers load the token files and answer with text. The writers pass guardLayer
 * first, then give changeTokens a function that turns the current layers into a list of changes,
 * and word their answer from the layout and the warning that come back. Single and batched writes
 * share writeAll. An error thrown on the way becomes the answer, behind the tool's `failure` text
 * unless it is a Refusal, which speaks for itself.
 */
import { type TokenLayers, tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { preflightTokenLayers, tokenModeOf } from '../../../common/tokens/token-preflight.ts';
import { flattenTokens, getByDotPath } from '../../../common/tokens/token-tree.ts';
import { remember } from './known-files.ts';
import { tokenListForPrompt } from './token-catalogue.ts';
import { changesOfContent, changesOfWrites } from './token-content.ts';
import { usersOf } from './token-users.ts';
import { baseOf, changeTokens, guardLayer, type TokenWrite, withWarning } from './token-writes.ts';
import { failedOutcome, Refusal, refused, type ToolContext, type ToolOutcome, tool } from './tool.ts';
import { anyRecord, oneOf, optional, record, text, textOrNumber } from './tool-input.ts';

/** What the catalogue names. A run offers its own project's layers instead. */
export const DEFAULT_LAYER_IDS = ['primitive', 'semantic', 'component'] as const;
export const ALL_LAYERS = 'all';
/** The custom properties that an answer lists: by then the rule is clear. */
const MAX_NAMES = 60;

export const readTokens = tool({
  name: 'read_tokens',
  doing: 'Reading the tokens…',
  description:
    'Get all available design tokens as CSS custom properties, so that you know which tokens exist for styling.',
  input: {},
  feature: 'token-management',
  runsBesideOthers: true,
  explores: true,
  failure: 'Error reading design tokens: ',
  run: async (_, { services }) => {
    const files = await services.readTokenFiles();
    // The prefix comes from the same read as the tokens, so the names listed fit the project's own
    // stylesheets.
    return tokenListForPrompt(tokenLayersOf(files), { cssPrefix: files.layout.cssPrefix });
  },
});

export const readTokenFiles = tool({
  name: 'read_token_files',
  doing: 'Reading the tokens…',
  description:
    'Read the raw DTCG JSON of one token layer, or of all, so that you can inspect references and types and make targeted edits. Use it before you change tokens. To know the custom properties, read_tokens suffices.',
  input: { layer: oneOf([...DEFAULT_LAYER_IDS, ALL_LAYERS], 'The layer to read, or "all" for every layer.') },
  feature: 'token-management',
  runsBesideOthers: true,
  explores: true,
  makesTokens: true,
  failure: 'Error reading token files: ',
  run: async ({ layer }, context) => {
    const layers = tokenLayersOf(await context.services.readTokenFiles());
    // Remembers the layers that the answer is about to show, each under its own id. An id that the
    // project lacks matches none, so the refusal below leaves nothing remembered.
    for (const [id, document] of layers) {
      if (layer === ALL_LAYERS || layer === id) remember(context, ['token layer', id], document);
    }
    if (layer === ALL_LAYERS) return JSON.stringify(Object.fromEntries(layers), null, 2);
    if (layers.has(layer)) return JSON.stringify(layers.get(layer), null, 2);
    const declared = [...layers.keys()].join(', ');
    // The input allows the default ids, but a project may declare others. Naming those lets the
    // agent ask again with one that exists.
    return refused(`Error: invalid layer "${layer}". This project declares: ${declared}.`);
  },
});

export const writeToken = tool({
  name: 'write_token',
  doing: 'Writing a token…',
  writes: true,
  description:
    'Create or update one design token at a path of a layer. For several tokens of one layer send as many calls, one right after the other in one response: they become one write and one token build, which runs by itself.',
  input: {
    layer: oneOf(DEFAULT_LAYER_IDS, 'The layer to write to.'),
    path: text('The token\'s dot-separated path (e.g. "color.primary").'),
    token: record(
      {
        $value: textOrNumber(
          'The value: a raw value in the primitive layer, a reference in braces ("{reference.path}") in the semantic and component layers.',
        ),
        $type: optional(text('The token type: color, dimension, fontFamily, fontWeight, shadow, number and so on.')),
        $description: optional(text('What the token is for, in words.')),
      },
      'A DTCG token: its value, and optionally its type and description.',
    ),
  },
  feature: 'token-management',
  makesTokens: true,
  failure: 'Error writing token: ',
  run: async ({ layer, path, token }, context) => {
    // A single write is a batch of one, so both ways follow the same rules.
    const { nameOf, warning } = await writeAll([{ layer, path, token }], context);
    const done = `Token "${path}" written to ${layer} layer and rebuilt successfully. ${nameOf(path)}`;
    return withWarning(done, warning);
  },
});

/**
 * Several `write_token` calls on one layer, as one write and one build. Answers an outcome for each, in their order.
 */
export async function writeTokenBatch(writes: readonly TokenWrite[], context: ToolContext): Promise<ToolOutcome[]> {
  try {
    // Thrown inside the `try` on purpose: the mismatch then reaches the agent as one failed
    // outcome per call, like other errors here. writeAll depends on this check, as it takes the
    // layer from the first write.
    if (writes.some(({ layer }) => layer !== writes[0]?.layer)) {
      throw new Error('all writes in a batch must target the same token layer.');
    }
    // Has to come before writeAll, which reads the first write without asking whether there is
    // one.
    if (writes.length === 0) return [];
    const { nameOf, warning } = await writeAll(writes, context);
    return writes.map(({ layer, path }, index) => {
      const done = `Token "${path}" written to ${layer} layer in batched token update and rebuilt successfully. ${nameOf(path)}`;
      // There was one build for all the writes, so its warning is given once, with the last
      // answer.
      return { content: index === writes.length - 1 ? withWarning(done, warning) : done };
    });
  } catch (reason) {
    // The writes stand or fall together, so each call gets the same reason and the number of
    // outcomes still matches the number of calls.
    return writes.map(() => failedOutcome('Error writing token batch: ', reason));
  }
}

/** `nameOf` gives the sentence that says how a stylesheet names a token. */
async function writeAll(writes: readonly TokenWrite[], context: ToolContext) {
  // The cast holds because writeToken passes one write and writeTokenBatch returns early on none.
  const { layer } = writes[0] as TokenWrite;
  await guardLayer(layer, context);
  // Handed over as a function, so that the changes are worked out from the layers that
  // changeTokens supplies and not from an earlier read.
  const change = (current: TokenLayers) => changesOfWrites(writes, baseOf(layer, current, context));
  const { layout, warning } = await changeTokens(change, context);
  const nameOf = (path: string) => `Its custom property is ${tokenPathToCssVar(path, layout.cssPrefix)}.`;
  return { nameOf, warning };
}

export const deleteToken = tool({
  name: 'delete_token',
  doing: 'Deleting a token…',
  writes: true,
  description:
    'Delete the token at a path of a layer, once nothing uses it any more. The token build reruns by itself afterwards.',
  input: {
    layer: oneOf(DEFAULT_LAYER_IDS, 'The layer to delete from.'),
    path: text("The token's dot-separated path."),
  },
  feature: 'token-management',
  makesTokens: true,
  failure: 'Error deleting token: ',
  run: async ({ layer, path }, context) => {
    await guardLayer(layer, context);
    const stored = getByDotPath(tokenLayersOf(await context.services.readTokenFiles()).get(layer), path);
    // The path may name a group. Putting what is stored there under the whole path as one key
    // gives full paths back: `chip` with `face` and `edge` becomes `chip.face` and `chip.edge`,
    // and the users of each can be looked up.
    const gone = flattenTokens({ [path]: stored }).map((token) => token.path);
    const users = await usersOf(layer, gone, context.services);
    // Checked before any change is made, since a deletion would leave these users with a custom
    // property that no longer exists.
    if (users.length > 0) {
      throw new Refusal(
        `Error: "${path}" stays, since it is used by ${users.join(', ')}. Give them another token first, then delete it.`,
      );
    }
    const { warning } = await changeTokens((current) => {
      const present = getByDotPath(current.get(layer), path);
      // A path that leads nowhere is refused here, against the layers about to be changed, and not
      // by the look-up of users above.
      if (present === undefined) throw new Refusal(`Token "${path}" not found in ${layer} layer`);
      // A `value` of null marks a removal. `before` is taken from the base if that has the path,
      // and otherwise from what is stored now.
      return [{ layer, path, value: null, before: getByDotPath(baseOf(layer, current, context), path) ?? present }];
    }, context);
    return withWarning(`Token "${path}" deleted from ${layer} layer and rebuilt successfully.`, warning);
  },
});

export const writeTokenLayer = tool({
  name: 'write_token_layer',
  doing: 'Writing tokens…',
  writes: true,
  description:
    'Write many tokens of one layer at once, as DTCG JSON with the groups around them. Tokens that you leave out stay as they are, and delete_token removes one. Only while a whole new palette is generated does the layer hold just what you send. For a few tokens, send neighbouring write_token calls instead: they are written together.',
  input: {
    layer: oneOf(DEFAULT_LAYER_IDS, 'The layer to write to.'),
    content: anyRecord('The tokens in DTCG JSON, each with its groups.'),
  },
  feature: 'token-management',
  makesTokens: true,
  failure: 'Error writing token layer: ',
  run: async ({ layer, content }, context) => {
    await guardLayer(layer, context);
    // Decides what leaving a token out means: in generate mode it is removed, in any other mode it
    // stays as it was.
    const replaces = tokenModeOf(context.callbacks) === 'generate';
    const { layout, warning } = await changeTokens(
      (current) => changesOfContent(layer, content, baseOf(layer, current, context), replaces),
      context,
    );
    if (replaces) return withWarning(`Wrote entire ${layer} layer and rebuilt successfully.`, warning);
    // The names come from what was sent, not from the whole layer, so the answer covers just the
    // tokens of this call.
    const names = flattenTokens(content).map(({ path }) => tokenPathToCssVar(path, layout.cssPrefix));
    // With 75 names the answer lists 60 and ends in "and 15 more".
    const more = names.length > MAX_NAMES ? ` and ${names.length - MAX_NAMES} more` : '';
    const done = `Wrote these tokens of the ${layer} layer and rebuilt successfully. All others are as they were.
Their custom properties: ${names.slice(0, MAX_NAMES).join(', ')}${more}`;
    return withWarning(done, warning);
  },
});

export const rebuildTokens = tool({
  name: 'rebuild_tokens',
  doing: 'Building the tokens…',
  description:
    "Run the token build for every initialised platform. Use it after token writes to check that the build (Style Dictionary) succeeds. A failed build's error text carries the reason, so that you can repair the token files and try again.",
  input: {},
  feature: 'token-management',
  makesTokens: true,
  failure: 'Error rebuilding tokens: ',
  run: async (_, { services, callbacks }) => {
    // Checks all layers as they are on disk, so faults that were there before count too. A write
    // is more lenient and can go through while an older fault remains.
    const report = preflightTokenLayers(tokenLayersOf(await services.readTokenFiles()), tokenModeOf(callbacks));
    if (report) throw new Error(`Preflight validation failed.\n${report}`);
    const { warning } = await services.rebuildTokens();
    // Comes after the awaited build, so a failed preflight or a build that throws doesn't announce
    // a change.
    callbacks.onTokensChanged?.();
    return withWarning('Token build completed successfully.', warning);
  },
});
