/** Figma: what its files look like, and what can be written back. */
import type { FigmaDesignContext } from '../../../common/extensions/figma.ts';
import { mapFigmaValuesToTokens } from './figma-token-mapping.ts';
import type { ToolServices } from './services.ts';
import { imageBlock, refused, textBlock, tool } from './tool.ts';
import type { ToolCallbacks } from './tool-callbacks.ts';
import { listOf, oneOf, optional, record, saying, text } from './tool-input.ts';

/** The most that the model gets of a design's reference code. */
const LONGEST_CODE = 12_000;

/** Names the conversation, in which the designer is asked only once for each file. */
function conversationOf({ known }: ToolCallbacks) {
  // Checked at run time, since the map is not bound to hold text here. Without a conversation the
  // result is an empty object, which adds no key when spread into a request.
  const conversation = known?.get('conversation');
  return typeof conversation === 'string' ? { conversation } : {};
}

/**
 * Shared by the two tools that can also work from the selection, so that the model reads the same
 * rule in both.
 */
const SELECTED_URL =
  'The Figma address of a file, frame or component. Left out, the current selection in the connected Figma plugin is used.';

/**
 * Sets no needsFigmaAccount, unlike the tools further down, because the selection can be read
 * through the plugin without an account.
 */
export const extractFigmaDesign = tool({
  name: 'extract_figma_design',
  doing: 'Reading the Figma design…',
  description:
    "Extract the design of a Figma frame or component (layout, colours, typography, spacing, corner radii) as structured data, with token mappings that show which Figma values match existing design tokens and which need new ones. It works in two ways: with a Figma address, which needs a connected Figma account, or without one from the user's current selection in the file that is open with the Corvalen Figma plugin running. Call it when the user gives a Figma address or refers to their Figma selection.",
  input: {
    url: optional(text(SELECTED_URL)),
    node_id: optional(
      text(
        'A Figma node id (two numbers joined by a colon, e.g. "12:34") to extract instead of the selection or the address\'s node, for instance a part named in an earlier figma_screenshot answer.',
      ),
    ),
  },
  failure: 'Error extracting Figma design: ',
  // The model may send empty text for an input it means to leave out. Turning that into undefined
  // makes both cases the same for the service, which then goes by the selection.
  run: async ({ url, node_id }, { services }) => {
    const design = await services.extractFigmaDesign(url || undefined, node_id || undefined);
    const answer = designText(design, await mappingReport(design, services));
    const { screenshot, screenshotMimeType } = design;
    // With a screenshot the answer is a list of blocks, the image before the text; without one it
    // is the plain text.
    return screenshot ? [imageBlock(screenshot, screenshotMimeType), textBlock(answer)] : answer;
  },
});

/**
 * Compares the design with the project's tokens as an extra to the extraction. It never rejects,
 * so the caller needs no handling of its own.
 */
async function mappingReport(design: FigmaDesignContext, { readTokenFiles }: ToolServices): Promise<string> {
  try {
    // The await has to stand inside the try: a promise passed on unawaited would reject outside
    // it, and unreadable token files would then fail the whole extraction.
    const files = await readTokenFiles();
    // The project's own prefix is passed on, so that the variables in the report can be used in
    // its stylesheets as they are.
    return mapFigmaValuesToTokens(design, files, files.layout.cssPrefix).report;
  } catch {
    return '';
  }
}

/**
 * Puts together what the model reads: the measured values first, then the token mapping, and the
 * reference code last. The long part that may be cut thus stands at the end, and cutting it costs
 * none of the rest.
 */
function designText(design: FigmaDesignContext, mapping: string): string {
  const { name, url, colors, typography, spacingValues, borderRadiusValues, shadows, rawContext } = design;
  // An empty list joins to empty text, which is falsy, so the line says "none detected" instead of
  // ending after its colon.
  const list = (entries: string[]) => entries.join(', ') || 'none detected';
  // Adds the unit to each length: 4 and 8 become "4px, 8px".
  const pixels = (lengths: number[]) => list(lengths.map((length) => `${length}px`));
  // The screenshot's note appears only along with a screenshot. The truncation mark is added only
  // above the limit: code of exactly 12,000 characters is passed on whole and without it.
  return [
    `## Figma Design: ${name}`,
    `URL: ${url}`,
    '',
    '### Design Properties',
    `- Colors: ${list(colors.map(({ hex }) => hex))}`,
    `- Typography: ${list(typography.map(({ fontFamily, fontSize }) => `${fontFamily} ${fontSize}px`))}`,
    `- Spacing values: ${pixels(spacingValues)}`,
    `- Border radii: ${pixels(borderRadiusValues)}`,
    `- Shadows: ${shadows.length} shadows found`,
    ...(design.screenshot && design.screenshotNote ? ['', '### Screenshot', design.screenshotNote] : []),
    '',
    mapping,
    '',
    '### Reference Code from Figma',
    "This code shows the design's structural composition. Study in it:",
    '- how elements are composed (angled edges via images, layered backgrounds, clip paths);',
    '- the visual hierarchy and the state variations;',
    '- the exact colors, sizes and spacing.',
    'Reproduce these characteristics faithfully with CSS (clip paths, transforms, gradients), not with image assets.',
    '',
    rawContext.slice(0, LONGEST_CODE),
    ...(rawContext.length > LONGEST_CODE ? ['', '... (truncated)'] : []),
  ].join('\n');
}

export const figmaScreenshot = tool({
  name: 'figma_screenshot',
  doing: 'Looking at the Figma design…',
  description:
    "Get an image of a Figma selection: from a Figma address or, without one, of the current selection in the file that is open with the Corvalen Figma plugin running. Use it to show the user what a Figma frame looks like before you generate code. Large frames are shrunk to fit the model; when that makes them unreadable, the answer lists the frame's parts with their node ids, so that you can capture them one at a time.",
  input: {
    url: optional(text(SELECTED_URL)),
    node_id: optional(
      text(
        "A Figma node id to capture instead of the selection or the address's node, for instance a part named in an earlier figma_screenshot answer.",
      ),
    ),
  },
  failure: 'Error taking screenshot: ',
  run: async ({ url, node_id }, { services }) => {
    // Within this function, text is the service's answer and hides the input helper of the same
    // name.
    const { screenshot, mimeType, text } = await services.figmaScreenshot(url || undefined, node_id || undefined);
    // Without an image, the service's own words come first, since they may say why; the fixed
    // sentence is the last resort.
    if (!screenshot) return text || 'Screenshot captured but no image data returned.';
    // The text follows the image as a block of its own, and is left out when there is none, so
    // that no empty block is sent.
    return [imageBlock(screenshot, mimeType), ...(text ? [textBlock(text)] : [])];
  },
});

export const searchFigmaLibrary = tool({
  name: 'search_figma_library',
  doing: 'Searching the Figma library…',
  description:
    'Search the connected Figma design libraries for components, variables and styles that match a text query. Needs no address.',
  input: { query: text('The search text.') },
  needsFigmaAccount: true,
  failure: 'Error searching Figma library: ',
  // An empty result would leave the model without an answer, so it is replaced by a sentence. The
  // tools below do the same.
  run: async ({ query }, { services }) => (await services.figmaSearchDesignSystem(query)).result || 'No results found.',
});

/**
 * Bundles four actions in one tool. The schema can't tie an input to an action, so path, name and
 * mappings are optional there and checked in the run, before any service is called.
 */
export const figmaCodeConnect = tool({
  name: 'figma_code_connect',
  doing: 'Linking Figma with the code…',
  description:
    'Manage the links between Figma components and code. Actions: "get_map" (the existing mappings), "add_map" (save one mapping), "get_suggestions" (detect mappings), "send_mappings" (confirm suggestions).',
  input: {
    action: saying(
      'action is required',
      oneOf(['get_map', 'add_map', 'get_suggestions', 'send_mappings'], 'The action.'),
    ),
    url: text('The Figma address. Needed by every action.'),
    component_path: optional(text('The path of the code component\'s file. Needed by "add_map".')),
    component_name: optional(text('The name of the code component. Needed by "add_map".')),
    mappings: optional(
      listOf(
        record({ nodeId: text(), componentPath: text(), componentName: text() }),
        'The mappings to confirm. Needed by "send_mappings".',
      ),
    ),
  },
  needsFigmaAccount: true,
  failure: 'Error with code connect: ',
  run: async ({ action, url, component_path, component_name, mappings }, { services, callbacks }) => {
    const { signal } = callbacks;
    // Spread into the two requests that change something in Figma, add_map and send_mappings. The
    // two reading actions take the address alone.
    const writer = conversationOf(callbacks);
    switch (action) {
      case 'get_map':
        return (await services.figmaGetCodeConnectMap(url)).result || 'No code connect mappings found.';
      case 'add_map':
        // Empty text is refused just like a missing input. The refusal names both inputs, so the
        // model can correct them in one go.
        if (!component_path || !component_name) {
          return refused('Error: component_path and component_name are required for add_map');
        }
        return (
          (
            await services.figmaAddCodeConnectMap(
              { url, componentPath: component_path, componentName: component_name, ...writer },
              signal,
            )
          ).result || 'Mapping saved.'
        );
      case 'get_suggestions':
        return (await services.figmaGetCodeConnectSuggestions(url)).result || 'No suggestions available.';
      case 'send_mappings':
        // An empty list is refused as well, since there would be nothing to confirm. The check
        // also narrows the optional input to a list for the call below.
        if (!Array.isArray(mappings) || mappings.length === 0) return refused('Error: mappings array is required');
        return (
          (await services.figmaSendCodeConnectMappings({ url, mappings, ...writer }, signal)).result ||
          'Mappings confirmed.'
        );
      // Reached when the model sends an action that isn't in the list; the refusal repeats it, so
      // that the model sees what was wrong.
      default:
        return refused(`Unknown code connect action: ${action}`);
    }
  },
});

export const createFigmaRules = tool({
  name: 'create_figma_rules',
  doing: 'Writing the rules for Figma…',
  description:
    "Generate a design-system rules file from a Figma file. The rules teach agents to turn Figma designs into code that follows the project's conventions: BEM classes, CSS custom properties, the forwardRef pattern and so on.",
  input: {
    url: text('The Figma address of the design-system file.'),
    output_path: text('Where the rules file is to be written.'),
  },
  needsFigmaAccount: true,
  failure: 'Error creating rules: ',
  // Both inputs go to the service as they are, and the service does the writing. The output path
  // is not checked here.
  run: async ({ url, output_path }, { services }) =>
    (await services.figmaCreateDesignSystemRules(url, output_path)).result || 'Design system rules created.',
});

export const figmaWriteCanvas = tool({
  name: 'figma_write_canvas',
  doing: 'Drawing in Figma…',
  description:
    'Run a script through the Figma Plugin API to create, edit or inspect objects on the canvas: frames, components, variants, variables, styles, text, images. Needs a Full Figma seat.',
  input: {
    file_key: text("The Figma file key, taken from the address's path."),
    code: text('The JavaScript to run through the Figma Plugin API.'),
  },
  needsFigmaAccount: true,
  failure: 'Error writing to Figma canvas: ',
  // The script is handed over unchanged. The signal goes beside the request, not in it, so that a
  // cancelled conversation can reach the running call.
  run: async ({ file_key, code }, { services, callbacks }) =>
    (await services.figmaUseFigma({ fileKey: file_key, code, ...conversationOf(callbacks) }, callbacks.signal))
      .result || 'Canvas operation completed.',
});

export const figmaGenerateDesign = tool({
  name: 'figma_generate_design',
  doing: 'Drawing in Figma…',
  description:
    "Turn HTML or rendered interface into editable Figma design layers: send a component's rendered output to Figma.",
  input: {
    url: text('The Figma address where the design is to be created.'),
    html: text('The HTML to convert.'),
  },
  needsFigmaAccount: true,
  failure: 'Error generating Figma design: ',
  // Carries the conversation like the other writing tools, because the designer's consent is asked
  // for once per file within it.
  run: async ({ url, html }, { services, callbacks }) =>
    (await services.figmaGenerateDesign({ url, html, ...conversationOf(callbacks) }, callbacks.signal)).result ||
    'Design generated in Figma.',
});

export const figmaCreateFile = tool({
  name: 'figma_create_file',
  doing: 'Creating a Figma file…',
  description: "Create a new blank Figma Design or FigJam file in the signed-in Figma user's drafts.",
  input: {
    name: text("The new file's name."),
    type: optional(oneOf(['design', 'figjam'], 'The kind of file. Defaults to "design".')),
  },
  needsFigmaAccount: true,
  failure: 'Error creating Figma file: ',
  // The default covers only a type that was left out. The fallback sentence uses the requested
  // name, as there is no result to take one from.
  run: async ({ name, type = 'design' }, { services, callbacks }) =>
    (await services.figmaCreateNewFile({ name, type, ...conversationOf(callbacks) }, callbacks.signal)).result ||
    `File "${name}" created.`,
});

export const figmaWhoami = tool({
  name: 'figma_whoami',
  doing: 'Checking the Figma account…',
  description:
    "Get the signed-in Figma user's identity, e-mail address, plan memberships and seat type. Use it to find out whether the write features are available: they need a Full seat.",
  input: {},
  needsFigmaAccount: true,
  failure: 'Error getting Figma user info: ',
  // Takes no input. An error thrown by the service is reported with the failure text above in
  // front of it.
  run: async (_, { services }) => (await services.figmaWhoami()).result || 'No user info available.',
});
