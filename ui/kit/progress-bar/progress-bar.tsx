/*
 * Draws a progress bar whose numbers come from `readProgress` and are told twice: as ARIA values
 * on the track, and as visible text that is hidden from assistive technology. Where no progress
 * can be read, the bar turns indeterminate.
 */
import './progress-bar.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { type ProgressSource, readProgress } from './progress.ts';

export interface ProgressBarProps extends Omit<ComponentProps<'div'>, 'children'>, ProgressSource {
  tone?: 'neutral' | 'success' | 'warning' | 'error';
  size?: 'small' | 'medium' | 'large';
  label?: string;
  inverted?: boolean;
}

const TONE_TEXTS = { neutral: '', success: 'Success', warning: 'Warning', error: 'Error' };

export function ProgressBar({
  value,
  completed,
  total,
  indeterminate = false,
  tone = 'neutral',
  size = 'medium',
  label = 'Progress',
  inverted = false,
  'aria-label': ariaLabel,
  'aria-labelledby': labelledBy,
  'aria-describedby': describedBy,
  className,
  ...rest
}: ProgressBarProps) {
  const progress = readProgress({ value, completed, total, indeterminate });
  // Missing parts drop out before joining: value 40 with tone `success` gives "Success, 40%",
  // while `error` without readable numbers gives just "Error".
  const texts = [TONE_TEXTS[tone], progress?.amount].filter(Boolean);
  // Stays undefined without progress, and spreading that adds nothing, so an indeterminate track
  // carries no `aria-valuenow`. The scale is 0 to 100 even for counts: 2 of 5 is told as 40.
  const amounts = progress && { 'aria-valuemin': 0, 'aria-valuemax': 100, 'aria-valuenow': progress.percent };
  return (
    <div
      {...rest}
      className={memberClass(
        'progress-bar',
        [tone, size, inverted && 'inverted', !progress && 'indeterminate'],
        className,
      )}
    >
      <div
        className="progress-bar__track"
        role="progressbar"
        aria-label={labelledBy ? undefined : (ariaLabel ?? label)}
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
        {...amounts}
        aria-valuetext={texts.join(', ') || undefined}
      >
        <div className="progress-bar__fill" style={progress && { width: `${progress.percent}%` }} />
      </div>
      {texts.length > 0 && (
        <div className="progress-bar__text" aria-hidden="true">
          {TONE_TEXTS[tone] && <span className="progress-bar__tone">{TONE_TEXTS[tone]}</span>}
          {progress && <span className="progress-bar__amount">{progress.amount}</span>}
        </div>
      )}
    </div>
  );
}
ProgressBar.displayName = 'ProgressBar';
