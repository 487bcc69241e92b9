/*
 * Draws the bar where the brand and the mode are chosen and where the page's actions start: new
 * brand, delete, fonts, import, generator and build. What it shows comes from the editor's store,
 * and each part reads the pieces it needs there. Actions go out through the callbacks, except for
 * the mode, which is set on the editor directly. While the agent runs, the brand can't be
 * switched, added or deleted and nothing can be built, whereas the mode, the fonts, the import and
 * the generator stay within reach.
 */
import './brand-bar.css';
import { Download, Hammer, Plus, Sparkles, Trash2, Type, X } from 'lucide-react';
import type { Ref } from 'react';
import { Button, Icon, type IconComponent, Select, useReturnOfFocus } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { ModeHint } from '../dialogs/mode-hint.tsx';
import type { TokenEditor } from '../state/token-editor.ts';

interface BrandBarProps {
  editor: TokenEditor;
  /**
   * Turns the generator's button into the one that closes it, and tells `useReturnOfFocus` about
   * the change.
   */
  isGeneratorOpen: boolean;
  /** The agent writes the tokens of the active brand. */
  isAgentRunning: boolean;
  onSwitchBrand: (brand: string) => void;
  onNewBrand: () => void;
  /**
   * Called without a brand, so it is up to the caller to settle which one goes.
   */
  onDeleteBrand: () => void;
  onToggleGenerator: () => void;
  /** Left out where there is no way into Figma. */
  onImport: (() => void) | undefined;
  onFonts: () => void;
  onBuild: () => void;
}

export function BrandBar({ editor, isGeneratorOpen, isAgentRunning, ...on }: BrandBarProps) {
  const brand = useStore(editor.state, (now) => now.activeBrand);
  const brands = useStore(editor.state, (now) => now.brands);
  // A lock takes away both the button for a new brand and the one for deleting, but not the choice
  // between brands. Without a lock, deleting still needs a second brand, so the last one can't be
  // deleted from here.
  const { brandsLocked } = useStore(editor.state, (now) => now.layout);
  return (
    <div className="brand-bar token-manager__brand-bar">
      <Choice
        label="Brand:"
        name="Brand"
        value={brand}
        options={brands.map((one) => [one, one])}
        disabled={isAgentRunning}
        onChange={on.onSwitchBrand}
      />
      {!brandsLocked && (
        <Action icon={Plus} disabled={isAgentRunning} onClick={on.onNewBrand}>
          New Brand
        </Action>
      )}
      {!brandsLocked && brands.length > 1 && (
        <Button
          className="brand-bar__delete"
          variant="danger"
          size="small"
          disabled={isAgentRunning}
          leadingIcon={<Icon icon={Trash2} size="small" />}
          onClick={on.onDeleteBrand}
        >
          Delete
        </Button>
      )}
      <ModeChoice editor={editor} />
      <span className="brand-bar__space" />
      <Action icon={Type} onClick={on.onFonts}>
        Fonts
      </Action>
      {on.onImport && (
        <Action icon={Download} onClick={on.onImport}>
          Import from Figma
        </Action>
      )}
      <Action
        ref={useReturnOfFocus(isGeneratorOpen)}
        icon={isGeneratorOpen ? X : Sparkles}
        onClick={on.onToggleGenerator}
      >
        {isGeneratorOpen ? 'Close AI' : 'AI Generate'}
      </Action>
      <BuildButton editor={editor} isAgentRunning={isAgentRunning} onBuild={on.onBuild} />
    </div>
  );
}

interface ActionProps {
  /**
   * An ordinary prop that travels with the rest to the button; the generator's action needs it for
   * the focus to come back.
   */
  ref?: Ref<HTMLButtonElement>;
  icon: IconComponent;
  disabled?: boolean;
  onClick: () => void;
  children: string;
}

/**
 * Whatever isn't the icon is spread onto the button, so a new prop in `ActionProps` reaches it
 * without a change here.
 */
function Action({ icon, ...rest }: ActionProps) {
  return <Button variant="ghost" size="small" leadingIcon={<Icon icon={icon} size="small" />} {...rest} />;
}

function ModeChoice({ editor }: { editor: TokenEditor }) {
  const modes = useStore(editor.state, (now) => now.modes);
  const mode = useStore(editor.state, (now) => now.activeMode);
  const defaultMode = useStore(editor.state, (now) => now.defaultMode);
  const layout = useStore(editor.state, (now) => now.layout);
  // With no modes there is nothing to choose, and the hint takes the place of the select.
  if (modes.length === 0) return <ModeHint layout={layout} />;
  // The default mode is marked in its text only, the value stays the bare name: with "light" as
  // the default, the options read "light (default)" and "dark". A default that is itself called
  // "default" isn't marked, as it would say the same twice. `setActiveMode` is passed on its own,
  // so it has to work without its editor as `this`.
  return (
    <Choice
      label="Mode:"
      name="Token mode"
      value={mode}
      options={modes.map((one) => [one, one === defaultMode && one !== 'default' ? `${one} (default)` : one])}
      onChange={editor.setActiveMode}
    />
  );
}

interface ChoiceProps {
  label: string;
  /**
   * What screen readers hear in place of `label`, which is hidden from them so that the two aren't
   * read one after the other.
   */
  name: string;
  value: string;
  /** Values and their texts. */
  options: [string, string][];
  disabled?: boolean;
  onChange: (value: string) => void;
}

function Choice({ label, name, value, options, disabled, onChange }: ChoiceProps) {
  return (
    <div className="brand-bar__choice">
      <span aria-hidden="true">{label}</span>
      <Select
        size="compact"
        aria-label={name}
        value={value}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
      >
        {options.map(([one, text]) => (
          <option key={one} value={one}>
            {text}
          </option>
        ))}
      </Select>
    </div>
  );
}

/**
 * Picked from the bar's own props, so that the types can't drift apart.
 */
type BuildButtonProps = Pick<BrandBarProps, 'editor' | 'isAgentRunning' | 'onBuild'>;

function BuildButton({ editor, isAgentRunning, onBuild }: BuildButtonProps) {
  const isBuilding = useStore(editor.state, (now) => now.isBuilding);
  const isSaving = useStore(editor.state, (now) => now.isSaving);
  // The bar of unsaved changes has a button of its own that does the same.
  const isDirty = useStore(editor.state, (now) => now.isDirty);
  // With unsaved changes the button only gets another class and stays in the tree. It is disabled
  // during a save and while the agent writes, so that no build is started from here halfway
  // through either.
  return (
    <Button
      className={isDirty ? 'brand-bar__build--away' : undefined}
      size="small"
      loading={isBuilding}
      disabled={isSaving || isAgentRunning}
      leadingIcon={<Icon icon={Hammer} size="small" />}
      onClick={onBuild}
    >
      {isBuilding ? 'Building…' : 'Build'}
    </Button>
  );
}
