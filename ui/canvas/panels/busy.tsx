import { Spinner } from '../../kit/kit.ts';

/** What is going on, in one line. */
export function Busy({ label }: { label: string }) {
  return (
    <p className="canvas-panel__busy" role="status">
      <Spinner size="small" announce={false} />
      {label}
    </p>
  );
}
