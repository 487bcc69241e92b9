export type { InputProps } from './Input';
export { Input } from './Input';
