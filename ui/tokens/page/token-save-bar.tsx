import './token-save-bar.css';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Button, Icon } from '../../kit/kit.ts';

interface TokenSaveBarProps {
  count: number;
  isSaving: boolean;
  isBuilding: boolean;
  onSave: () => void;
  onBuild: () => void;
  /** The changes themselves, shown on demand. */
  children: ReactNode;
}

export function TokenSaveBar(props: TokenSaveBarProps) {
  return props.count > 0 && <SaveBar {...props} />;
}

function SaveBar({ count, isSaving, isBuilding, onSave, onBuild, children }: TokenSaveBarProps) {
  const [isOpen, setIsOpen] = useState(false);
  const isBusy = isSaving || isBuilding;
  return (
    <div className="token-save-bar">
      {isOpen && children}
      <div className="token-save-bar__foot">
        <span className="token-save-bar__count" role="status">
          {count} unsaved change{count === 1 ? '' : 's'}
        </span>
        <Button
          variant="ghost"
          size="small"
          aria-expanded={isOpen}
          trailingIcon={<Icon icon={isOpen ? ChevronDown : ChevronUp} size="small" />}
          onClick={() => setIsOpen(!isOpen)}
        >
          Review
        </Button>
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
    </div>
  );
}
