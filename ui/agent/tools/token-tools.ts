import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { preflightTokenLayers, tokenModeOf } from '../../../common/tokens/token-preflight.ts';
import { deleteByDotPath, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { changedMeanwhile, knownOf, remember } from './known-files.ts';
import { tokenListForPrompt } from './token-catalogue.ts';
import { changeLayer, placeToken, requireSound, type TokenWrite } from './token-writes.ts';
import { failedOutcome, Refusal, refused, type ToolContext, type ToolOutcome, tool } from './tool.ts';
import { anyRecord, oneOf, optional, record, text, textOrNumber } from './tool-input.ts';

/** What the catalogue names. A run offers its own project's layers instead. */
export const DEFAULT_LAYER_IDS = ['primitive', 'semantic', 'component'] as const;
export const ALL_LAYERS = 'all';

export const readTokens = tool({
  name: 'read_tokens',
  description:
    'Get all available design tokens as CSS custom properties, so that you know which tokens exist for styling.',
  input: {},
  feature: 'token-management',
  runsBesideOthers: true,
  explores: true,
  failure: 'Error reading design tokens: ',
  run: async (_, { services }) => {
    const files = await services.readTokenFiles();
    return tokenListForPrompt(tokenLayersOf(files), { cssPrefix: files.layout.cssPrefix });
  },
});

export const readTokenFiles = tool({
  name: 'read_token_files',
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
    for (const [id, document] of Object.entries(layers)) {
      if (layer === ALL_LAYERS || layer === id) remember(context, ['token layer', id], document);
    }
    if (layer === ALL_LAYERS) return JSON.stringify(layers, null, 2);
    if (Object.hasOwn(layers, layer)) return JSON.stringify(layers[layer], null, 2);
    const declared = Object.keys(layers).join(', ');
    return refused(`Error: invalid layer "${layer}". This project declares: ${declared}.`);
  },
});

export const writeToken = tool({
  name: 'write_token',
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
  done: { generation: 'Token written.', iteration: 'Token written.' },
  failure: 'Error writing token: ',
  run: async ({ layer, path, token }, context) => {
    await writeAll([{ layer, path, token }], context);
    return `Token "${path}" written to ${layer} layer and rebuilt successfully.`;
  },
});

/** Several `write_token` calls on one layer, as one write and one build. Answers an outcome for each, in their order. */
export async function writeTokenBatch(writes: readonly TokenWrite[], context: ToolContext): Promise<ToolOutcome[]> {
  try {
    if (writes.some(({ layer }) => layer !== writes[0]?.layer)) {
      throw new Error('all writes in a batch must target the same token layer.');
    }
    if (writes.length > 0) await writeAll(writes, context);
    return writes.map(({ layer, path }) => ({
      content: `Token "${path}" written to ${layer} layer in batched token update and rebuilt successfully.`,
    }));
  } catch (reason) {
    return writes.map(() => failedOutcome('Error writing token batch: ', reason));
  }
}

async function writeAll(writes: readonly TokenWrite[], context: ToolContext): Promise<void> {
  const place = (document: Record<string, unknown>) => {
    for (const { path, token } of writes) placeToken(document, path, token);
    return document;
  };
  await changeLayer((writes[0] as TokenWrite).layer, place, context);
}

export const deleteToken = tool({
  name: 'delete_token',
  description: 'Delete the token at a path of a layer. The token build reruns by itself afterwards.',
  input: {
    layer: oneOf(DEFAULT_LAYER_IDS, 'The layer to delete from.'),
    path: text("The token's dot-separated path."),
  },
  feature: 'token-management',
  makesTokens: true,
  failure: 'Error deleting token: ',
  run: async ({ layer, path }, context) => {
    const remove = (document: Record<string, unknown>) => {
      if (!deleteByDotPath(document, path)) throw new Refusal(`Token "${path}" not found in ${layer} layer`);
      return document;
    };
    await changeLayer(layer, remove, context);
    return `Token "${path}" deleted from ${layer} layer and rebuilt successfully.`;
  },
});

export const writeTokenLayer = tool({
  name: 'write_token_layer',
  description:
    "Write a whole token layer at once. Use it for bulk token generation and for a component's token set, instead of repeated write_token calls. Read the current layer first, keep whatever does not concern the change, and send the merged, complete DTCG object.",
  input: {
    layer: oneOf(DEFAULT_LAYER_IDS, 'The layer to overwrite.'),
    content: anyRecord('The complete DTCG JSON of the layer, with every group and token.'),
  },
  feature: 'token-management',
  makesTokens: true,
  failure: 'Error writing token layer: ',
  run: async ({ layer, content }, context) => {
    const known = knownOf(context, ['token layer', layer]);
    const merge = (now: TokenDocument) =>
      mergeChange(known, content, now, () => {
        throw new Refusal(changedMeanwhile(['token layer', layer]));
      }) as TokenDocument;
    await changeLayer(layer, known ? merge : () => content, context);
    return `Wrote entire ${layer} layer and rebuilt successfully.`;
  },
});

export const rebuildTokens = tool({
  name: 'rebuild_tokens',
  description:
    "Run the token build for every initialised platform. Use it after token writes to check that the build (Style Dictionary) succeeds. A failed build's error text carries the reason, so that you can repair the token files and try again.",
  input: {},
  feature: 'token-management',
  makesTokens: true,
  failure: 'Error rebuilding tokens: ',
  run: async (_, { services, callbacks }) => {
    requireSound(preflightTokenLayers(tokenLayersOf(await services.readTokenFiles()), tokenModeOf(callbacks)));
    const { warning } = await services.rebuildTokens();
    callbacks.onTokensChanged?.();
    return ['Token build completed successfully.', warning].filter(Boolean).join('\n\n');
  },
});
