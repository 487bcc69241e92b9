import './token-save-bar.css';
import { Check, ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { Button, Icon, Spinner, useMoment } from '../../kit/kit.ts';

interface TokenSaveBarProps {
  count: number;
  /** What has just come to a good end; another object each time. */
  done: { what: string } | null;
  isSaving: boolean;
  isBuilding: boolean;
  onSave: () => void;
  onBuild: () => void;
  /** The changes themselves, shown on demand. */
  children: ReactNode;
}

/** How the changes stand. The line for it is always there, if mostly empty: only a change within such a line is announced. */
export function TokenSaveBar({ count, done, ...actions }: TokenSaveBarProps) {
  const isJustDone = useMoment(done);
  const isShown = count > 0 || actions.isBuilding || isJustDone;
  return (
    <div className={isShown ? 'token-save-bar' : undefined}>
      <span className="token-save-bar__state" role="status">
        {count > 0 ? (
          <span className="token-save-bar__count">
            {count} unsaved change{count === 1 ? '' : 's'}
          </span>
        ) : actions.isBuilding ? (
          <>
            <Spinner size="small" announce={false} />
            Building…
          </>
        ) : (
          isJustDone && (
            <>
              <Icon icon={Check} size="small" tone="success" />
              {done?.what}
            </>
          )
        )}
      </span>
      {count > 0 && <Actions {...actions} />}
    </div>
  );
}

function Actions({ isSaving, isBuilding, onSave, onBuild, children }: Omit<TokenSaveBarProps, 'count' | 'done'>) {
  const [isOpen, setIsOpen] = useState(false);
  const isBusy = isSaving || isBuilding;
  return (
    <div ref={useWayBackToTokens()} className="token-save-bar__actions">
      <Button
        variant="ghost"
        size="small"
        aria-expanded={isOpen}
        trailingIcon={<Icon icon={isOpen ? ChevronDown : ChevronUp} size="small" />}
        onClick={() => setIsOpen(!isOpen)}
      >
        Review
      </Button>
      {isOpen && children}
      <span className="token-save-bar__space" />
      <Button
        variant="secondary"
        size="small"
        title="Write the token files"
        loading={isSaving}
        disabled={isBusy}
        onClick={onSave}
      >
        {isSaving ? 'Saving…' : 'Save'}
      </Button>
      <Button
        size="small"
        title="Save, then update the libraries and the preview"
        loading={isBuilding}
        disabled={isBusy}
        onClick={onBuild}
      >
        {isBuilding ? 'Building…' : 'Build'}
      </Button>
    </div>
  );
}

/** Once all is saved, the buttons go. Whoever has pressed one of them goes on at the token that was edited last. */
function useWayBackToTokens() {
  const actions = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = actions.current;
    return () => {
      if (!element?.contains(document.activeElement)) return;
      document.querySelector<HTMLElement>('.token-rows [tabindex="0"]')?.focus();
    };
  }, []);
  return actions;
}
