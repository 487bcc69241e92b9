/*
 * Draws a small picture of a token's value, picked by the kind that `valueKind` finds: a swatch
 * for a color, a bar for a dimension, a curve for an easing and so on. The value becomes text
 * once, and `Picture` either hands that text to CSS as it stands or works out a number from it
 * first. The bar, the stroke, the line spacing and the type size share `lengthOf`, whose null
 * stands for text that doesn't start with a number, and each of them has its own answer to that.
 * Screen readers skip the picture.
 */
import './token-preview.css';
import type { CSSProperties } from 'react';
import { colorOfChannels } from '../../../common/tokens/css-color.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import type { TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { isRecord } from '../../../common/values/records.ts';
import { CurveGraph } from '../values/curve-graph.tsx';
import { type ValueKind, valueKind } from '../values/value-kind.ts';
import { curveFromText } from '../values/value-notation.ts';

interface TokenPreviewProps {
  token: TokenLeaf;
  path: string;
  /** What the token's value comes to, when it refers to others. */
  resolved?: unknown;
}

/**
 * The default steps in only when `resolved` is undefined. A token that refers to others needs it
 * passed, or the reference itself would be pictured.
 */
export function TokenPreview({ token, path, resolved = token.$value }: TokenPreviewProps) {
  const text = valueText(resolved);
  const kind = valueKind(token, path, resolved);
  return (
    <span className={`token-preview token-preview--${kind}`} aria-hidden="true">
      <Picture kind={kind} text={text} path={path} value={resolved} />
    </span>
  );
}

/**
 * The two control points of each CSS keyword, as x1, y1, x2, y2. Keys are in lower case because
 * the lookup lowers the text first.
 */
const KEYWORD_CURVES: Record<string, number[]> = {
  linear: [0, 0, 1, 1],
  ease: [0.25, 0.1, 0.25, 1],
  'ease-in': [0.42, 0, 1, 1],
  'ease-out': [0, 0, 0.58, 1],
  'ease-in-out': [0.42, 0, 0.58, 1],
};

function Picture({ kind, text, path, value }: { kind: ValueKind; text: string; path: string; value: unknown }) {
  switch (kind) {
    case 'color':
      return (
        <span
          className="token-preview__swatch"
          style={{ '--token-preview-color': colorOfChannels(text) ?? text } as CSSProperties}
        />
      );
    case 'dimension':
      return <span className="token-preview__bar" style={{ width: barWidth(text) }} />;
    case 'radius':
      return <span className="token-preview__corner" style={{ borderStartStartRadius: text }} />;
    case 'stroke':
      return <span className="token-preview__stroke" style={{ height: lengthOf(text) ?? 0 }} />;
    case 'leading':
      return (
        <span className="token-preview__lines" style={{ '--token-preview-leading': leading(text) } as CSSProperties} />
      );
    case 'typography':
      return (
        <span className="token-preview__specimen" style={specimenStyle(text, path, value)}>
          Aa
        </span>
      );
    case 'shadow':
      return <span className="token-preview__box" style={{ boxShadow: text }} />;
    case 'duration':
      return <span className="token-preview__clock" style={{ '--token-preview-time': text } as CSSProperties} />;
    case 'curve': {
      // Keywords come first, and other text is read as a curve. When neither gives one, the frame
      // stays empty.
      const curve = KEYWORD_CURVES[text.toLowerCase()] ?? curveFromText(text);
      return curve && <CurveGraph className="token-preview__curve" curve={curve} />;
    }
    case 'opacity':
      return <span className="token-preview__veil" style={{ opacity: text }} />;
    default:
      return null;
  }
}

const ROOT_FONT_SIZE = 16;

/** Pixels, as long as they fit; lengths that follow the font size count at the browser's own. */
function barWidth(text: string): number {
  const length = lengthOf(text);
  // Kept between 2 and 64, so that "0" still shows as a sliver of 2 and "200px" doesn't push the
  // row apart; "1.5rem" comes to 24. Text without a number gets a middling 16.
  return length === null ? 16 : Math.min(64, Math.max(2, length));
}

function lengthOf(text: string): number | null {
  const number = Number.parseFloat(text);
  if (Number.isNaN(number)) return null;
  // Parsing drops the unit, so the text is tested again for it: "1.5rem" and "1.5em" both give 24,
  // while "24px" and a bare "24" stay 24.
  return /^[-+\d.]+r?em/.test(text) ? number * ROOT_FONT_SIZE : number;
}

/** From one line to the next in a text of 8 pixels. Whole pixels keep the lines equally thick. */
function leading(text: string): string {
  const height = lengthOf(text) ?? 1;
  const isRatio = /^[\d.]+$/.test(text);
  // A bare number is already a ratio to the type size, a length is first divided by the root size:
  // "1.5", "24px" and "1.5rem" all end as 12px.
  return `${Math.round(8 * (isRatio ? height : height / ROOT_FONT_SIZE))}px`;
}

/** The largest type that a row shows whole. */
const LARGEST_SPECIMEN = 28;

function specimenStyle(text: string, path: string, value: unknown): CSSProperties {
  // A value with parts names its family, weight and size itself, so the path doesn't matter. A
  // single value doesn't say which of them it is, and the path has to tell: family is tried before
  // weight, and weight before size. A path with none of these words leaves the specimen unstyled.
  if (isRecord(value)) {
    const [fontFamily, fontWeight, size] = ['fontFamily', 'fontWeight', 'fontSize'].map((part) =>
      valueText(value[part]),
    );
    return { fontFamily, fontWeight, fontSize: specimenSize(size ?? '') };
  }
  const name = path.toLowerCase();
  if (name.includes('family')) return { fontFamily: text };
  if (name.includes('weight')) return { fontWeight: text };
  return name.includes('size') ? { fontSize: specimenSize(text) } : {};
}

function specimenSize(text: string): number | undefined {
  const length = lengthOf(text);
  // "2rem" is 32 and is cut to 28. Undefined sets no size at all, which leaves it to the
  // stylesheet.
  return length === null ? undefined : Math.min(LARGEST_SPECIMEN, length);
}
