/**
 * The types that tokens have, each with its other spellings: those of the format, of design tools, and of people. The parts
 * of a value go by their names, such as a shadow's "blur".
 */
const SPELLINGS = {
  color: ['colour'],
  dimension: ['length', 'offsetX', 'offsetY', 'blur', 'spread', 'width'],
  spacing: ['space'],
  sizing: ['size'],
  borderRadius: [],
  borderWidth: [],
  fontSize: ['fontSizes'],
  letterSpacing: [],
  lineHeight: ['lineHeights'],
  fontWeight: ['fontWeights'],
  fontFamily: ['fontFamilies'],
  number: [],
  opacity: [],
  duration: ['time'],
  shadow: ['boxShadow'],
} satisfies Record<string, string[]>;

export type TokenType = keyof typeof SPELLINGS;

/** "border-radius" is "borderRadius". */
const plain = (spelling: string) => spelling.toLowerCase().replace(/[-_\s]/g, '');

const TYPES = new Map(
  Object.entries(SPELLINGS).flatMap(([type, others]) =>
    [type, ...others].map((spelling) => [plain(spelling), type as TokenType] as const),
  ),
);

/** What a token's `$type` means; undefined where nothing is known of it. */
export function tokenTypeOf(type: unknown): TokenType | undefined {
  return typeof type === 'string' ? TYPES.get(plain(type)) : undefined;
}
