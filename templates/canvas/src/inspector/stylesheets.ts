/** The page's stylesheets as they were written: computed styles have lost the custom properties behind their values. */
import { splitOutside, splitSelectors } from '../css-text.ts';
import { isRest, nestedIn } from '../nested-rules.ts';
import { readRules } from '../states.ts';
import { isProbe, probeOf } from './containers.ts';
import { Layer } from './layers.ts';
import { parseSelector, type Selector } from './selectors.ts';
import { type WrittenBlocks, writtenBlocks } from './written-blocks.ts';

export interface StyleRule {
  selectors: Selector[];
  /** In their order, shorthands as they are. */
  declarations: Declaration[];
  /** The stylesheet's absolute path, where the dev server tells it. */
  source: string | null;
  layer: Layer;
  /** What has to hold for the element that the rule is for. */
  containers: readonly string[];
  /** The parts of the page that it is limited to. */
  scopes: readonly Scope[];
  /** Stands under a condition, which holds. */
  isConditional: boolean;
}

export interface Scope {
  start: string | null;
  end: string | null;
}

export interface Declaration {
  property: string;
  /** Empty when the browser has forgotten it and nobody else knows it. */
  value: string;
  isImportant: boolean;
}

export interface RegisteredProperty {
  inherits: boolean;
  initialValue: string | null;
}

/** The rules whose conditions hold for the page as it is, in document order, and the custom properties with a type. */
export function readStylesheets(): { rules: StyleRule[]; registered: Map<string, RegisteredProperty> } {
  const root = new Layer();
  const registered = new Map<string, RegisteredProperty>();
  const sheets = [...document.styleSheets, ...document.adoptedStyleSheets.filter((sheet) => !isProbe(sheet))];
  const rules = sheets.flatMap((sheet) => {
    const owner = sheet.ownerNode instanceof Element ? sheet.ownerNode : null;
    const source = owner?.getAttribute('data-vite-dev-id')?.split('?')[0] || null;
    const blocks = writtenBlocks(owner instanceof HTMLStyleElement ? owner.textContent : '');
    return readSheet(sheet, { ...PAGE, source, blocks, registered, layer: root });
  });
  root.number();
  return { rules, registered };
}

interface Surroundings extends Pick<StyleRule, 'source' | 'layer' | 'containers' | 'scopes' | 'isConditional'> {
  blocks: WrittenBlocks;
  registered: Map<string, RegisteredProperty>;
  /** The rule that holds these. */
  parent: { text: string; selectors: Selector[] } | null;
  isInForce: boolean;
}
const PAGE = { containers: [], scopes: [], isConditional: false, parent: null, isInForce: true };

function readSheet(sheet: CSSStyleSheet, around: Surroundings): StyleRule[] {
  const isInForce = around.isInForce && !sheet.disabled && applies(sheet.media);
  return read(readRules(sheet), { ...around, isInForce });
}

function read(rules: Iterable<CSSRule>, around: Surroundings): StyleRule[] {
  return [...rules].flatMap((rule) => {
    if (rule instanceof CSSStyleRule) {
      const selectors = selectorsOf(rule, around);
      const parent = { text: rule.selectorText, selectors };
      return [...styleRule(rule.style, { ...around, parent }), ...read(rule.cssRules, { ...around, parent })];
    }
    if (isRest(rule)) return styleRule(rule.style, around);
    if (rule instanceof CSSPropertyRule) around.registered.set(rule.name, rule);
    if (rule instanceof CSSImportRule) return readImported(rule, around);
    // Layers count in the order in which they are named, under conditions that hold.
    if (rule instanceof CSSLayerStatementRule && around.isInForce)
      for (const name of rule.nameList) around.layer.at(name);
    return rule instanceof CSSGroupingRule ? read(rule.cssRules, within(rule, around)) : [];
  });
}

/** What the rules in a block share. */
function within(rule: CSSGroupingRule, around: Surroundings): Surroundings {
  if (rule instanceof CSSLayerBlockRule)
    return around.isInForce ? { ...around, layer: around.layer.at(rule.name) } : around;
  if (rule instanceof CSSContainerRule) {
    const header = rule.cssText.slice(0, rule.cssText.indexOf('{')).trim();
    return { ...around, isConditional: true, containers: [...around.containers, probeOf(header)] };
  }
  if (rule instanceof CSSScopeRule) {
    return { ...around, scopes: [...around.scopes, { start: rule.start, end: rule.end }] };
  }
  return { ...around, isConditional: true, isInForce: around.isInForce && holds(rule) };
}

function holds(rule: CSSGroupingRule): boolean {
  if (rule instanceof CSSMediaRule) return applies(rule.media);
  // The start of a transition is over by the time that anybody looks.
  return rule instanceof CSSSupportsRule && CSS.supports(rule.conditionText);
}

const applies = ({ mediaText }: MediaList) => !mediaText || matchMedia(mediaText).matches;

function readImported(rule: CSSImportRule, around: Surroundings): StyleRule[] {
  const isInForce = around.isInForce && (!rule.supportsText || CSS.supports(rule.supportsText));
  const layer = rule.layerName === null || !isInForce ? around.layer : around.layer.at(rule.layerName);
  const inner = { ...around, isInForce, layer, source: null, blocks: writtenBlocks('') };
  return rule.styleSheet ? readSheet(rule.styleSheet, inner) : [];
}

function selectorsOf(rule: CSSStyleRule, { parent, scopes }: Surroundings): Selector[] {
  const own = splitSelectors(rule.selectorText);
  if (parent) {
    const weight = Math.max(0, ...parent.selectors.map((selector) => selector.weight));
    const parents = parent.selectors.map(({ text }) => text);
    const mayBeScope = parent.selectors.some((selector) => selector.mayBeScope);
    return own.flatMap((written) =>
      nestedIn(parents, [written]).map((text) => ({ ...parseSelector(text, written, weight), mayBeScope })),
    );
  }
  const start = scopes.at(-1)?.start;
  return own.map((written) => {
    const text = start ? written.replace(/(?<!\\)(:scope\b|&)/g, () => `:is(${start})`) : written;
    return { ...parseSelector(text, written), mayBeScope: text !== written };
  });
}

function styleRule(style: CSSStyleDeclaration, around: Surroundings): StyleRule[] {
  const { blocks, parent, isInForce, source, layer, containers, scopes, isConditional } = around;
  // Blocks that don't apply are looked for too, since equal ones are told apart by their order.
  const declarations = readDeclarations(style, parent?.text ?? '', blocks);
  if (!isInForce || !parent || declarations.length === 0) return [];
  return [{ selectors: parent.selectors, declarations, source, layer, containers, scopes, isConditional }];
}

/** From the text: a shorthand that reads a custom property has no values in its longhands. */
function readDeclarations(style: CSSStyleDeclaration, selectorText: string, blocks: WrittenBlocks): Declaration[] {
  const declarations = parseDeclarations(style.cssText);
  if (declarations.every(isKnown)) return declarations;
  const written = blocks.find(selectorText, style.cssText);
  return written === null ? declarations : parseDeclarations(written).filter(isKnown);
}

/** Only a custom property can be set to nothing. */
export const isKnown = ({ property, value }: Declaration): boolean => value !== '' || property.startsWith('--');

export function parseDeclarations(cssText: string): Declaration[] {
  return splitOutside(cssText, ';').flatMap((text) => {
    const colon = text.indexOf(':');
    if (colon <= 0) return [];
    const name = text.slice(0, colon).trim();
    const [value = '', mark] = text.slice(colon + 1).split(/\s*!\s*(important)\s*$/i);
    // The case counts in the names of custom properties only.
    return {
      property: name.startsWith('--') ? name : name.toLowerCase(),
      value: value.trim(),
      isImportant: mark !== undefined,
    };
  });
}
