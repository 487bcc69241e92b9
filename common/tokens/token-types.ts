/** What the values of a type look like. */
export type ValueForm = 'color' | 'size' | 'duration' | 'number' | 'weight' | 'family';

/**
 * The types that tokens have, each with the form of its values and its other spellings: those of the format, of design tools,
 * and of people. The parts of a value go by their names, such as a shadow's "blur". What a token without a form may hold is
 * its owner's affair.
 */
const TYPES = {
  color: ['color', 'colour'],
  dimension: ['size', 'length', 'offsetX', 'offsetY', 'blur', 'spread', 'width'],
  spacing: ['size', 'space', 'gap'],
  sizing: ['size', 'size'],
  borderRadius: ['size', 'radius', 'radii'],
  borderWidth: ['size', 'strokeWidth'],
  fontSize: ['size'],
  letterSpacing: ['size'],
  lineHeight: ['number'],
  fontWeight: ['weight'],
  fontFamily: ['family', 'fontFamilies'],
  number: ['number', 'position'],
  opacity: ['number'],
  duration: ['duration', 'time', 'delay'],
  cubicBezier: [null, 'timingFunction'],
  shadow: [null, 'boxShadow'],
  typography: [null, 'font'],
} satisfies Record<string, [form: ValueForm | null, ...spellings: string[]]>;

export type TokenType = keyof typeof TYPES;

/** "border-radius" is "borderRadius", and "fontSizes" are of "fontSize". */
const plain = (spelling: string) => spelling.toLowerCase().replace(/[-_\s]|s$/g, '');

const BY_SPELLING = new Map(
  Object.entries(TYPES).flatMap(([type, [, ...others]]) =>
    [type, ...(others as string[])].map((spelling) => [plain(spelling), type as TokenType] as const),
  ),
);

/** What a token's `$type` means; undefined where nothing is known of it. */
export function tokenTypeOf(type: unknown): TokenType | undefined {
  return typeof type === 'string' ? BY_SPELLING.get(plain(type)) : undefined;
}

export function valueFormOf(type: unknown): ValueForm | null {
  const known = tokenTypeOf(type);
  return known ? TYPES[known][0] : null;
}

const STANDARD: Record<ValueForm, TokenType> = {
  color: 'color',
  size: 'dimension',
  duration: 'duration',
  number: 'number',
  weight: 'fontWeight',
  family: 'fontFamily',
};

/** The type that the format has for such values. */
export function standardType(type: TokenType): TokenType {
  const form = valueFormOf(type);
  return form ? STANDARD[form] : type;
}
