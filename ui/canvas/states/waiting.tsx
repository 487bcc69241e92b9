import './preview-state.css';
import type { ReactNode } from 'react';
import { Spinner } from '../../kit/kit.ts';

interface WaitingProps {
  label: string;
  /** Lies over what isn't ready yet. */
  isCover?: boolean;
  children?: ReactNode;
}

/** The stage while there is nothing to show yet. */
export function Waiting({ label, isCover = false, children }: WaitingProps) {
  return (
    <div className={`preview-state ${isCover ? 'preview-state--cover' : ''}`.trim()}>
      <Spinner size="large" announce={false} />
      <p role="status">{label}</p>
      {children}
    </div>
  );
}
