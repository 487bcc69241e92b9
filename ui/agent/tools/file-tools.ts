/** Files of the component library beside the components themselves. */
import { inLineEndsOf } from '../../../common/text/line-ends.ts';
import { hostsNamedIn } from '../../../common/text/web-addresses.ts';
import { fieldsOf } from '../../../common/values/records.ts';
import { baseOfText, knownOf, refusedWrite, remember, rememberChange } from './known-files.ts';
import { imageBlock, refused, type ToolContext, type ToolOutcome, textBlock, tool } from './tool.ts';
import { flag, listOf, number, optional, record, saying, text, textOrNone } from './tool-input.ts';

/** Some 50,000 tokens. */
const MOST_READ = 200_000;

/**
 * A file that fits into one read comes back bare. Otherwise a last line tells the part and the
 * next offset: for 300,000 characters the first answer covers 0 to 200,000 and says to read on
 * with offset 200000.
 */
export const readFile = tool({
  name: 'read_file',
  doing: 'Reading a file…',
  description:
    "Read a file of the component library, such as a package manifest, compiler settings, configuration or a utility file. The path is relative to the library's root.",
  input: {
    path: text('The file\'s path relative to the library root (e.g. "package.json").'),
    offset: optional(number('Where to begin, in characters. Defaults to 0, the beginning.')),
    limit: optional(number(`How many characters to read, at most ${MOST_READ}. The answer says how to read on.`)),
  },
  verifies: true,
  runsBesideOthers: true,
  explores: true,
  failure: 'Error reading file: ',
  run: async ({ path, offset, limit }, context) => {
    const { content } = await context.services.readFile(path);
    // An offset past the end becomes the length of the file, so the answer is an empty part that
    // says the file ends here.
    const from = wholeNumber(offset, 0, content.length);
    // A limit of 0 or below comes out of wholeNumber as 0 and is then replaced by the maximum.
    // Without that, such a read would return nothing and name the same offset to go on from.
    const to = Math.min(content.length, from + (wholeNumber(limit, MOST_READ, MOST_READ) || MOST_READ));
    // Has to come before the return for whole files: that read, too, must be remembered for a
    // later write.
    rememberRead(context, path, content, from, to);
    if (from === 0 && to === content.length) return content;
    const rest = to < content.length ? `Read on with offset ${to}.` : 'It ends here.';
    return `${content.slice(from, to)}\n…(characters ${from} to ${to} of the ${content.length} in this file. ${rest})`;
  },
});

/**
 * The model's input isn't trusted to be a number. Strings, NaN and infinite values give
 * `otherwise`; the rest is rounded down and kept within 0 and `most`, so 2.7 becomes 2 and -3
 * becomes 0.
 */
function wholeNumber(value: unknown, otherwise: number, most: number): number {
  return Number.isFinite(value) ? Math.min(most, Math.max(0, Math.floor(value as number))) : otherwise;
}

interface Beginning {
  /**
   * The text that the reading was of. If the file holds something else at the next read, what was
   * read before no longer counts.
   */
  content: string;
  /** How far the model has read without a gap. */
  end: number;
}

/** Whoever knows a part of a file would lose the rest by writing it whole. */
function rememberRead(context: ToolContext, path: string, content: string, from: number, to: number): void {
  // Looking again at a part of a file that is known whole must not reduce that knowledge to the
  // part.
  if (knownOf(context, ['file', path]) === content) return;
  const before = knownOf(context, ['beginning of the file', path]) as Beginning | undefined;
  const read = before?.content === content ? before.end : 0;
  // Only a read that begins at or before the known end can extend it. With 200,000 read, the part
  // 250,000 to 300,000 changes nothing, while 200,000 to 260,000 moves the end to 260,000. The
  // maximum keeps a second look at an earlier part from moving the end back.
  const end = from <= read ? Math.max(read, to) : read;
  const hasAll = end === content.length;
  // Of the two entries one gets a value and the other null: the text once it was read without a
  // gap, or else the beginning so far. writeFile goes by the second to refuse a write.
  remember(context, ['file', path], hasAll ? content : null);
  remember(context, ['beginning of the file', path], hasAll ? null : { content, end });
}

/**
 * Guards against overwriting what the model hasn't seen. A file read only in part is refused here;
 * for the rest the text that the model knows goes along as `base`, and the service answers whether
 * the write went through and what the file holds.
 */
export const writeFile = tool({
  name: 'write_file',
  doing: 'Writing a file…',
  writes: true,
  description:
    "Write a file of the component library; missing parent directories are created, and a file that exists already has to be read first. The path is relative to the library's root. For utility modules, barrel exports, shared types and configuration files. Write component files with write_component, which also keeps the index.ts barrel exports.",
  input: {
    path: text('The file\'s path relative to the library root (e.g. "src/utils/class-names.ts").'),
    content: textOrNone('The content to write.'),
  },
  edits: ['path'],
  failure: 'Error writing file: ',
  run: async ({ path, content }, context) => {
    const { services, callbacks } = context;
    const thing = ['file', path] as const;
    const beginning = knownOf(context, ['beginning of the file', path]) as Beginning | undefined;
    const isSeen = beginning !== undefined || knownOf(context, thing) !== undefined;
    // The disk is looked at only if the model has seen the file or wants to write an empty one. A
    // read that fails counts as gone.
    const isGone = (isSeen || content === '') && (await services.readFile(path).catch(() => null)) === null;
    if (isGone) {
      // What was known belongs to a file that is no longer there. Taking this branch also passes
      // over the refusal below, so a file that was read in part and then deleted can be written
      // anew.
      for (const kind of ['file', 'beginning of the file'] as const) remember(context, [kind, path], null);
    } else if (beginning) {
      return refused(
        `Error: you have read ${path} only in part. Nothing was written. Change it with patch_file, or read the rest first, from offset ${beginning.end}.`,
      );
    }
    // For the service an empty file is no change to one that isn't there.
    const base = isGone && content === '' ? undefined : baseOfText(context, thing);
    const saved = await services.writeFile(path, content, base, callbacks.signal);
    // Without `now` in the answer, the file is taken to hold the content as sent. The comparison
    // below first puts the content into the line ends of the file, so that a difference in those
    // alone is no reason to refuse.
    const inFile = saved.now ?? content;
    // The write is refused, too, where the model only repeats what it once read.
    if (!saved.ok || inFile !== inLineEndsOf(inFile, content)) return refused(refusedWrite(context, thing));
    // Remembers what the file holds, not what the model sent, because the next write is measured
    // against it.
    remember(context, thing, inFile);
    return `File written: ${saved.path}`;
  },
});

export const fetchImage = tool({
  name: 'fetch_image',
  doing: 'Fetching an image…',
  writes: true,
  description:
    'Download an image from an address into the component library, for assets that the user supplies: logos, illustrations, photos. The bytes are checked to be a real PNG, JPEG, GIF, WebP or SVG image, and the file extension is corrected to the actual type. The answer gives the saved path and, for small raster images, a preview. Use this tool whenever the user gives an image address, instead of guessing what the image shows, then import or reference the saved file.',
  input: {
    url: text('The http or https address of the image.'),
    path: text(
      'Where to save it, relative to the library root (e.g. "src/assets/logo.png"). The extension is corrected to match the downloaded bytes.',
    ),
  },
  failure: 'Error fetching image: ',
  run: async ({ url, path }, { services, callbacks }) => {
    // The hosts that the designer mentioned go to the service along with the address. Without
    // `designerWords` the list is drawn from an empty text.
    const named = hostsNamedIn(callbacks.designerWords?.() ?? '');
    // The path in the answer can differ from the one asked for, since the extension follows the
    // real type. The model has to be told this one, or its import would point nowhere.
    const { path: saved, mediaType, size, preview } = await services.fetchImage(url, path, named, callbacks.signal);
    const answer = `Image saved to ${saved} (${mediaType}, ${Math.round(size / 1024)}KB). Import or reference this file from the component — do not inline its contents.`;
    // With a preview the answer becomes two blocks, the text first and then the picture. Without
    // one it stays a plain string.
    return preview ? [textBlock(answer), imageBlock(preview, mediaType)] : answer;
  },
});

export const patchFile = tool({
  name: 'patch_file',
  doing: 'Changing a file…',
  writes: true,
  description:
    'Apply search-and-replace operations to any file of the component library. The path is relative to the library root, as for read_file. Prefer it over write_file for any file that you have already read: rewriting a whole file is slow, easily truncated on large files, and more likely to break the syntax. Each search text must match exactly, whitespace included, and exactly once in the file. The operations apply in order. Use patch_component for files inside a component directory and patch_file for everything else: root configuration, schema or manifest JSON, shared stylesheets.',
  input: {
    path: text('The file\'s path relative to the library root (e.g. "data/icons.json" or "src/styles/_mixins.scss").'),
    operations: saying(
      'operations must be a non-empty array of {search, replace}',
      listOf(
        record({
          search: text("The exact text to find. It must occur exactly once in the file's current content."),
          replace: textOrNone(
            'The replacement. To insert, repeat the searched text with the additions beside it. To delete, pass the empty string.',
          ),
        }),
        'The replacements, applied in order. Each search text must match exactly once. To insert, anchor the search on a unique nearby block and repeat it in the replacement beside the new content.',
      ),
      (value) => Array.isArray(value) && value.length > 0,
    ),
  },
  edits: ['path'],
  failure: 'Error patching file: ',
  run: async ({ path, operations }, context) => {
    const { services } = context;
    let { content } = await services.readFile(path);
    // Each round applies the operations to `content` and offers that same text to the service as
    // the base of the write. The loop ends with a refusal, with nothing to change, or with a write
    // that went through; otherwise it starts over from the newer text, where every search text
    // must again fit exactly once.
    for (;;) {
      const patched = withOperations(path, content, operations);
      // A string is the patched text; anything else is the refusal, which goes to the model as it
      // is.
      if (typeof patched !== 'string') return patched;
      // Compared after all operations, so a pair that cancel each other out also ends here without
      // a write.
      if (patched === content) return `No changes applied to ${path} (replacement matched original).`;
      const saved = await services.writeFile(path, patched, content, context.callbacks.signal);
      if (saved.ok) {
        // Takes the text before and after, and `content` may by now be newer than what the model
        // read.
        rememberChange(context, ['file', path], content, patched);
        return `Patched ${path} (${operations.length} ${operations.length === 1 ? 'operation' : 'operations'}).`;
      }
      // Somebody was faster. The operations still go into what the file holds now.
      content = saved.now;
    }
  },
});

/** The patched text, or why an operation has no place in it. */
function withOperations(path: string, content: string, operations: readonly unknown[]): string | ToolOutcome {
  // Works on a copy in memory. A refusal at any operation drops the earlier ones with it, so the
  // file is never left half patched.
  let patched = content;
  for (const [index, operation] of operations.entries()) {
    // Counts from 1 for the model, while the index begins at 0.
    const refuse = (problem: string) => refused(`Error: operation ${index + 1} ${problem}`);
    const { search, replace } = fieldsOf(operation);
    if (typeof search !== 'string' || typeof replace !== 'string') {
      return refuse('must have string search and replace fields');
    }
    // Sought in the text as the operations before have left it, and in its line ends, so a search
    // text with other line ends can still match.
    const sought = inLineEndsOf(patched, search);
    const at = patched.indexOf(sought);
    if (at === -1) {
      return refuse(
        `search string not found in ${path}. Re-read the file with read_file and ensure your search string matches exactly (including whitespace and indentation). Search was:\n${search}`,
      );
    }
    // First and last place differ as soon as there is a second one, overlaps included: "aa" in
    // "aaa" is found at 0 and at 1. An empty search text gives 0 and the length of the text, so it
    // passes only in an empty file.
    if (at !== patched.lastIndexOf(sought)) {
      return refuse(
        `search string is not unique in ${path} — found at multiple locations. Expand the search string to include enough surrounding context to make it unique. Search was:\n${search}`,
      );
    }
    // Joined from slices because String.replace would read `$&` and the like in the replacement as
    // patterns. The length skipped is that of `sought`, which may differ from `search` by its line
    // ends.
    patched = patched.slice(0, at) + inLineEndsOf(patched, replace) + patched.slice(at + sought.length);
  }
  return patched;
}

export const listDirectory = tool({
  name: 'list_directory',
  doing: 'Looking through the folders…',
  description:
    'List the files and directories of a directory of the component library. The path is relative to the library root.',
  input: {
    path: optional(text("The directory's path relative to the library root. Defaults to the root.")),
  },
  runsBesideOthers: true,
  explores: true,
  failure: 'Error listing directory: ',
  // Without a path the service gets undefined and lists the root. Only the entries are passed on,
  // as indented JSON.
  run: async ({ path }, { services }) => JSON.stringify((await services.listDirectory(path)).entries, null, 2),
});

export const installDependency = tool({
  name: 'install_dependency',
  doing: 'Installing a package…',
  writes: true,
  description:
    "Install an npm package into the component library (an icon set or a utility package, for instance) by running npm install in the library's directory.",
  input: {
    packageName: text("The package's name on the npm registry."),
    version: optional(text('A version or range (e.g. "^2.0.0" or "latest").')),
    isDev: optional(flag('Install it as a development dependency. Defaults to false.')),
  },
  feature: 'scaffold',
  failure: 'Error installing dependency: ',
  run: async ({ packageName, version, isDev }, { services, callbacks }) => {
    const { signal } = callbacks;
    const { package: installed, stderr } = await services.installDependency(packageName, version, isDev, signal);
    // What npm wrote to stderr follows on a line of its own even though the installation
    // succeeded, so that the model sees any warnings. If the service names no package, the name
    // asked for is used.
    return [`Installed ${installed || packageName} successfully.`, ...(stderr ? [stderr] : [])].join('\n');
  },
});
