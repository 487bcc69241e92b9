/*
 * Wraps the kit's text area as a small one that grows, reports plain text instead of an event, and
 * shows a missing value as empty.
 */
import { TextArea, type TextAreaProps } from '../../kit/kit.ts';

export interface GrowingTextProps extends Pick<TextAreaProps, 'id' | 'rows' | 'placeholder' | 'aria-label'> {
  value: string | undefined;
  onText: (text: string) => void;
}

export function GrowingText({ value = '', onText, rows = 2, ...rest }: GrowingTextProps) {
  return (
    <TextArea
      {...rest}
      size="small"
      autoGrow
      rows={rows}
      value={value}
      onChange={(event) => onText(event.currentTarget.value)}
    />
  );
}
