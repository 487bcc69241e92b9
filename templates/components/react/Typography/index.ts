export type { TypographyProps, TypographyVariant } from './Typography';
export { Typography } from './Typography';
