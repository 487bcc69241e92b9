/** A part of a stylesheet value that a token can stand in for. */
export interface LiteralPart {
  /** The whole value, where single parts of it can't be tokens: shadows, fonts. */
  kind: 'color' | 'dimension' | 'whole';
  /** Its place among the value's parts of that kind, from 0. */
  nth: number;
  text: string;
}
