/*
 * Checks a set of token layers and gathers what is wrong as issues with a code, a message and a
 * path. The token paths of the three ruled layers are listed first, then compared for conflicts,
 * then followed along their references, and last held against the current semantic layer if the
 * caller passes one. Cycles found on the way are remembered across all starting tokens of one run,
 * so that each is reported once. Other layers are consulted just as possible targets of
 * references.
 */
import { layersBelow, type TokenLayers } from './token-layers.ts';
import { tokenPathToCssVar } from './token-names.ts';
import {
  flattenTokens,
  getByDotPath,
  hasTokenAt,
  isTokenLeaf,
  parentPaths,
  referenceTarget,
  type TokenDocument,
} from './token-tree.ts';

export type TokenValidationCode =
  | 'semantic_path_conflict'
  | 'component_path_conflict'
  | 'circular_reference'
  | 'reference_not_found'
  | 'component_contract_missing_semantic'
  | 'semantic_contract_missing_path'
  | 'semantic_contract_extra_path'
  | 'semantic_css_var_missing'
  | 'invalid_value';

export interface TokenValidationIssue {
  code: TokenValidationCode;
  message: string;
  /** The path of the token at fault; for a missing custom property its name. */
  path: string;
  /**
   * The conflicting path or the target of the reference; contract issues and cycles have none.
   */
  relatedPath?: string;
}

export interface TokenValidationResult {
  valid: boolean;
  /** Distinct messages, in order of first appearance. */
  errors: string[];
  /**
   * May hold the same message several times, when several tokens lead to one broken reference.
   */
  issues: TokenValidationIssue[];
}

/** What a new semantic layer has to keep, so that the component layer and the libraries' stylesheets go on working. */
export interface SemanticContract {
  semanticPaths: Set<string>;
  /**
   * A subset of `semanticPaths`: a component reference to a primitive token doesn't count.
   */
  requiredByComponent: Set<string>;
  cssVars: Set<string>;
}

export interface TokenValidationOptions {
  cssPrefix?: string;
  /** The layers as they are now, when the proposed ones may bring new values but no other tokens. */
  semanticContract?: { currentSemantic: TokenDocument; currentComponent: TokenDocument };
}

/** The layers whose tokens have rules to keep. A project may have others beside them. */
const RULED_LAYERS = ['primitive', 'semantic', 'component'];

export function validateTokenLayers(layers: TokenLayers, options: TokenValidationOptions = {}): TokenValidationResult {
  // A layer that is missing gives an empty list and so raises nothing.
  const [primitive = [], semantic = [], component = []] = RULED_LAYERS.map((id) => pathsOf(layers.get(id)));
  const underPrimitive = conflictFinder(primitive);
  const underSemantic = conflictFinder(semantic);
  const circles = new Set<string>();
  const issues = [
    ...semantic.flatMap((path) => {
      const other = underPrimitive(path);
      // Built before the test for null, and dropped when there is no conflict.
      const message = `Semantic token path conflicts with a primitive token path: ${path} vs ${other}`;
      return other === null ? [] : [issue('semantic_path_conflict', message, path, other)];
    }),
    ...component.flatMap((path) => {
      // A conflict with a primitive token hides one with a semantic token, so a path is reported
      // once at most.
      const other = underPrimitive(path) ?? underSemantic(path);
      const message = `Component token path conflicts with an existing token path: ${path} vs ${other}`;
      return other === null ? [] : [issue('component_path_conflict', message, path, other)];
    }),
    ...semantic.flatMap((path) => checkReference(layers, 'semantic', path, ['primitive'], circles)),
    ...component.flatMap((path) => checkReference(layers, 'component', path, ['semantic', 'primitive'], circles)),
    ...checkContract(semantic, options),
  ];
  return { valid: issues.length === 0, errors: [...new Set(issues.map(({ message }) => message))], issues };
}

export function semanticContract(
  currentSemantic: TokenDocument,
  currentComponent: TokenDocument,
  cssPrefix = '',
): SemanticContract {
  const paths = pathsOf(currentSemantic);
  // Values that are no whole reference add null to the set, which matches no path.
  const referred = new Set(flattenTokens(currentComponent).map(({ token }) => referenceTarget(token.$value)));
  return {
    semanticPaths: new Set(paths),
    requiredByComponent: new Set(paths.filter((path) => referred.has(path))),
    cssVars: new Set(paths.map((path) => tokenPathToCssVar(path, cssPrefix))),
  };
}

/** One line for each issue. The agent's error summary counts the codes in brackets. */
export function formatTokenValidation({ valid, issues }: Pick<TokenValidationResult, 'valid' | 'issues'>): string {
  return valid ? 'valid' : [...new Set(issues.map(({ code, message }) => `[${code}] ${message}`))].join('\n');
}

/** The first of `paths` that equals the path, contains it or lies under it. */
export function findPathConflict(path: string, paths: Iterable<string>): string | null {
  return conflictFinder(paths)(path);
}

/** `findPathConflict` for many paths: thousands of tokens are compared with thousands. */
function conflictFinder(paths: Iterable<string>): (path: string) => string | null {
  // The position at which a path first appears; the size before insertion is the next free number.
  const places = new Map<string, number>();
  const firstWithin = new Map<string, string>();
  for (const path of paths) {
    if (!places.has(path)) places.set(path, places.size);
    // "color.blue.500" is entered under "color", "color.blue" and itself, so one lookup finds the
    // first path that equals a given one or lies under it.
    for (const group of [...parentPaths(path), path]) {
      if (!firstWithin.has(group)) firstWithin.set(group, path);
    }
  }
  const placeOf = (path: string) => places.get(path) as number;
  return (path) => {
    const within = firstWithin.get(path);
    // Candidates from above are the parents that are tokens themselves; from below or at the path
    // itself, the earliest is enough. The one listed first wins, so the answer matches a plain
    // search through the list.
    const conflicts = [
      ...parentPaths(path).filter((parent) => places.has(parent)),
      ...(within === undefined ? [] : [within]),
    ];
    return conflicts.sort((a, b) => placeOf(a) - placeOf(b))[0] ?? null;
  };
}

/** Follows the references that start at a token; at most one issue. */
function checkReference(
  layers: TokenLayers,
  startLayer: string,
  startPath: string,
  allowed: string[],
  circles: Set<string>,
): TokenValidationIssue[] {
  const visited = new Set<string>();
  let layer = startLayer;
  let path = startPath;
  // Ends in any case: each round either returns or adds a new place, and the layers hold a finite
  // number of them.
  for (;;) {
    const place = `${layer}.${path}`;
    if (visited.has(place)) {
      // A set keeps insertion order, so the cut drops the tokens that merely lead in: x, a, b and
      // again a leave a and b. Sorting then gives the same id whichever member was met first.
      const circle = [...visited].slice([...visited].indexOf(place));
      // All that lead into it suffer from the same fault.
      const id = [...circle].sort().join();
      if (circles.has(id)) return [];
      circles.add(id);
      const way = [...circle, place].join(' → ');
      const message = `Circular reference detected starting at ${startLayer}.${startPath}: ${way}`;
      return [issue('circular_reference', message, startPath)];
    }
    visited.add(place);
    const token = getByDotPath(layers.get(layer), path);
    const target = isTokenLeaf(token) ? referenceTarget(token.$value) : null;
    // A literal value ends the way, and so does a text that has a reference as just a part of it.
    if (target === null) return [];
    // The first allowed layer with the token wins, so a component looks in semantic before
    // primitive. The list stays that of the starting layer: a semantic token that refers to
    // another one passes here when reached from a component, and is reported when its own check
    // starts.
    const holder = allowed.find((id) => hasTokenAt(layers.get(id), target));
    if (holder === undefined) {
      const others = layersBelow(layers, layer).filter((id) => !RULED_LAYERS.includes(id));
      // A token in a layer without rules is accepted as it is, and its own references are not
      // followed.
      if (others.some((id) => hasTokenAt(layers.get(id), target))) return [];
      const message = hasTokenAt(layers.get(layer), target)
        ? `Reference must not point to another ${layer} token: {${target}} in ${place}`
        : `Reference not found for ${place}: {${target}}`;
      // Names the token where the way broke, not the one it started from. If button.bg leads to
      // action and action to a missing token, both checks give the same message.
      return [issue('reference_not_found', message, path, target)];
    }
    layer = holder;
    path = target;
  }
}

function checkContract(
  proposed: string[],
  { semanticContract: current, cssPrefix = '' }: TokenValidationOptions,
): TokenValidationIssue[] {
  // Without a contract, tokens may be added, renamed and removed freely.
  if (!current) return [];
  const contract = semanticContract(current.currentSemantic, current.currentComponent, cssPrefix);
  // A project without semantic tokens may be given any.
  if (contract.semanticPaths.size === 0) return [];
  const paths = new Set(proposed);
  // Compared apart from the paths, since two spellings of a path can share one custom property.
  const cssVars = new Set(proposed.map((path) => tokenPathToCssVar(path, cssPrefix)));
  const report = (code: TokenValidationCode, message: string, names: string[]) =>
    names.map((name) => issue(code, `${message}: ${name}`, name));
  // The codes overlap on purpose of the checks: a lost path that a component refers to is reported
  // both as required by it and as missing.
  return [
    ...report(
      'component_contract_missing_semantic',
      'Component contract requires semantic token',
      missingIn(paths, contract.requiredByComponent),
    ),
    ...report(
      'semantic_contract_missing_path',
      'Semantic contract is missing required path',
      missingIn(paths, contract.semanticPaths),
    ),
    ...report(
      'semantic_contract_extra_path',
      'Semantic contract does not allow generated path',
      missingIn(contract.semanticPaths, paths),
    ),
    ...report(
      'semantic_css_var_missing',
      'Semantic CSS variable would disappear from the library contract',
      missingIn(cssVars, contract.cssVars),
    ),
  ];
}

/**
 * The order of the arguments matters: proposed paths first finds what was lost, contract paths
 * first finds what is extra.
 */
function missingIn(those: Set<string>, names: Set<string>): string[] {
  return [...names].filter((name) => !those.has(name));
}

function issue(code: TokenValidationCode, message: string, path: string, relatedPath?: string): TokenValidationIssue {
  // Without a related path the key is left out altogether, rather than set to undefined.
  return { code, message, path, ...(relatedPath !== undefined && { relatedPath }) };
}

function pathsOf(tree: TokenDocument | undefined): string[] {
  return flattenTokens(tree).map(({ path }) => path);
}
