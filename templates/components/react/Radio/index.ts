export type { RadioProps } from './Radio';
export { Radio } from './Radio';
