import type { ProposedConfig, TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { COLOR_SCHEME_MODES } from '../../../common/tokens/token-layout.ts';
import { type FileNaming, modeNaming } from './mode-naming.ts';
import { layerNameOf } from './scan-token-trees.ts';
import type { ReadTree, TreeDocument } from './tree-documents.ts';

/** In names of the document that the others are alternatives of, and of one that gives a whole system other values. */
const USUAL_DEFAULT = /^(default|base|light|medium|desktop)$/i;
const USUAL_THEME = /(^|[-_./ ])(dark|inverse|inverted|(high-?)?contrast)([-_./ ]|$)/i;

export interface WithoutAlternatives {
  candidate: TokenTreeCandidate;
  modes?: ProposedConfig['tokens']['modes'];
  /** By file, where it isn't the file's name. */
  layerIds: Record<string, string>;
  /** A sentence for each document, or group of them, that has no place. */
  notes: string[];
}

interface Group {
  kept: TreeDocument;
  others: TreeDocument[];
}

/**
 * Takes documents that give the same tokens other values, such as a dark theme, out of a tree's layers: as layers each
 * would replace the one before. Those of one kind become the project's modes, which can be of one kind only.
 */
export function withoutAlternatives({ candidate, documents }: ReadTree): WithoutAlternatives {
  // A resolver document says itself which are alternatives.
  if (candidate.hasResolver) return { candidate, layerIds: {}, notes: [] };
  const groups = groupAlternatives(documents);
  const replacing = new Set(groups.flatMap(({ others }) => others));
  const single = documents.filter((document) => !replacing.has(document));
  const themes = single.filter((document) => USUAL_THEME.test(document.file) && isOverrideOf(document, single));

  const axis = chooseModes(groups, documents, candidate);
  const layers = new Set(single.filter((document) => !themes.includes(document)).map(({ file }) => file));
  const because = axis ? `, and a project has one kind of modes only, here ${axis.modes.contexts.join(', ')}` : '';
  const notRead = (documents: TreeDocument[], replaced: string) =>
    documents.length > 0
      ? [`Not read: ${documents.map(({ file }) => file).join(', ')}. As layers they would replace ${replaced}.`]
      : [];
  return {
    candidate: { ...candidate, layerFiles: candidate.layerFiles.filter((file) => layers.has(file)) },
    modes: axis?.modes,
    layerIds: axis?.layerIds ?? {},
    notes: [
      ...groups.flatMap(({ kept, others }) =>
        notRead(
          others.filter((document) => !axis?.overlays.has(document)),
          `the tokens of ${kept.file}${because}`,
        ),
      ),
      ...notRead(themes, 'tokens of several documents'),
    ],
  };
}

function groupAlternatives(documents: TreeDocument[]): Group[] {
  const groups: TreeDocument[][] = [];
  for (const document of documents) {
    const group = groups.find((members) => members.some((one) => areAlternatives(one, document)));
    if (group) group.push(document);
    else groups.push([document]);
  }
  return groups
    .filter((group) => group.length > 1)
    .map((group) => {
      const [kept, ...others] = defaultFirst(group);
      return { kept: kept as TreeDocument, others };
    });
}

/**
 * A layer that overrides a few tokens of a large one is none, unless it is named after it as `roles.dark` is. Nor is a
 * document that only repeats tokens, as one of all tokens does beside its parts.
 */
function areAlternatives(one: TreeDocument, other: TreeDocument): boolean {
  const shared = [...one.paths].filter((path) => other.paths.has(path));
  if (shared.every((path) => one.values.get(path) === other.values.get(path))) return false;
  const common = shared.length;
  if (common > Math.max(1, one.paths.size / 2, other.paths.size / 2)) return true;
  const [base, variant] = one.file.length < other.file.length ? [one, other] : [other, one];
  const isNamedAfter = ['-', '_', '.'].some((separator) => variant.file.startsWith(nameOf(base) + separator));
  return isNamedAfter && common > 0 && common === variant.paths.size;
}

function isOverrideOf(document: TreeDocument, all: TreeDocument[]): boolean {
  const others = all.filter((one) => one !== document);
  const common = [...document.paths].filter((path) => others.some(({ paths }) => paths.has(path)));
  return common.length > document.paths.size / 2;
}

function defaultFirst(group: TreeDocument[]): TreeDocument[] {
  const words = group.map((document) => nameOf(document).split(/[-_./ ]/));
  const isTelling = (word: string) => !words.every((one) => one.includes(word));
  const rank = (document: TreeDocument) => {
    const telling = nameOf(document)
      .split(/[-_./ ]/)
      .filter(isTelling);
    if (telling.some((word) => USUAL_DEFAULT.test(word))) return 0;
    return telling.some((word) => USUAL_THEME.test(word)) ? 2 : 1;
  };
  return [...group].sort(
    (a, b) => rank(a) - rank(b) || a.file.length - b.file.length || (nameOf(a) < nameOf(b) ? -1 : 1),
  );
}

/**
 * The alternatives that the layout can hold as modes: light and dark before others, then those that most depends on.
 */
function chooseModes(groups: Group[], documents: TreeDocument[], { layerFiles, sharedFiles }: TokenTreeCandidate) {
  const dependents = ({ kept: { paths } }: Group) =>
    documents.filter(({ references }) => [...references].some((path) => paths.has(path))).length;
  const ids = new Set(layerFiles.map((file) => nameOf({ file })));
  const named = groups
    // A shared layer can't vary.
    .filter(({ kept }) => !sharedFiles.includes(kept.file))
    .flatMap((group) => nameModes(group, ids))
    .sort((a, b) => Number(isColorScheme(b.naming)) - Number(isColorScheme(a.naming)) || dependents(b) - dependents(a));
  const [first] = named;
  if (!first) return null;
  const { contexts, pattern } = first.naming;
  const alike = named.filter(
    ({ kept, naming }) =>
      endingOf(kept) === endingOf(first.kept) && naming.pattern === pattern && `${naming.contexts}` === `${contexts}`,
  );
  return {
    overlays: new Set(alike.flatMap(({ others }) => others)),
    layerIds: Object.fromEntries(alike.map(({ kept, naming }) => [kept.file, naming.layer])),
    modes: { contexts, layers: alike.map(({ naming }) => naming.layer), file: pattern + endingOf(first.kept) },
  };
}

/** Where one pattern can't name them all, each way to name some. */
function nameModes({ kept, others }: Group, taken: Set<string>): (Group & { naming: FileNaming })[] {
  const nameAll = (documents: TreeDocument[]) => {
    const ending = endingOf(kept);
    // A document that is called `tokens.json` has no name of its own for a pattern.
    if (ending === '/tokens.json' || documents.some((document) => endingOf(document) !== ending)) return [];
    const naming = modeNaming(nameOf(kept), documents.map(nameOf), taken);
    return naming ? [{ kept, others: documents, naming }] : [];
  };
  const whole = nameAll(others);
  if (whole.length > 0) return whole;
  return [...Map.groupBy(others, (document) => nameAll([document])[0]?.naming.pattern).values()].flatMap(nameAll);
}

const isColorScheme = ({ contexts }: FileNaming) => contexts.some((mode) => COLOR_SCHEME_MODES.includes(mode));

const nameOf = ({ file }: { file: string }) => layerNameOf(file);
const endingOf = ({ file }: { file: string }) => file.slice(layerNameOf(file).length);
