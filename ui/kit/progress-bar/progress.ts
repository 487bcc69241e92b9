export interface ProgressSource {
  value?: number;
  completed?: number;
  total?: number;
  indeterminate?: boolean;
}

export interface Progress {
  /** 0 to 100, not rounded. */
  percent: number;
  /** What is written beside the bar: "40%" or "2 of 5". */
  amount: string;
}

/** How far things are, or undefined where that can't be told. A given `value` counts before the numbers of items. */
export function readProgress({ value, completed, total, indeterminate }: ProgressSource): Progress | undefined {
  if (indeterminate) return undefined;
  if (value !== undefined) {
    if (!Number.isFinite(value)) return undefined;
    const percent = clamp(value, 100);
    return { percent, amount: `${Math.round(percent)}%` };
  }
  if (!isFiniteNumber(completed) || !isFiniteNumber(total) || total <= 0) return undefined;
  const done = clamp(completed, total);
  return { percent: (done / total) * 100, amount: `${done} of ${total}` };
}

const isFiniteNumber = (value: number | undefined): value is number => Number.isFinite(value);

const clamp = (value: number, most: number) => Math.min(Math.max(value, 0), most);
