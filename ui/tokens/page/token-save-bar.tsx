import './token-save-bar.css';
import { Button } from '../../kit/kit.ts';

interface TokenSaveBarProps {
  count: number;
  isSaving: boolean;
  isBuilding: boolean;
  onSave: () => void;
  onBuild: () => void;
}

export function TokenSaveBar({ count, isSaving, isBuilding, onSave, onBuild }: TokenSaveBarProps) {
  if (count === 0) return null;
  const isBusy = isSaving || isBuilding;
  return (
    <div className="token-save-bar">
      <span className="token-save-bar__count" role="status">
        {count} unsaved change{count === 1 ? '' : 's'}
      </span>
      <Button variant="secondary" size="small" loading={isSaving} disabled={isBusy} onClick={onSave}>
        {isSaving ? 'Saving…' : 'Save'}
      </Button>
      <Button size="small" loading={isBuilding} disabled={isBusy} onClick={onBuild}>
        {isBuilding ? 'Building…' : 'Build'}
      </Button>
    </div>
  );
}
