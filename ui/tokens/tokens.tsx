/*
 * Draws the token page of the studio around one editor, whose store the parts here read through
 * selectors. Edits reach the layer view through a gated wrapper, while saving, building and
 * refreshing call the editor directly. A build reloads the preview whatever its result, and one
 * started from the brand bar can go on to the font dialog or to the generator's agent. The
 * generator and the preview share one place, so only one of them is mounted at a time. A brand
 * switch or missing documents replace the whole page with a waiting or an error view.
 */
import './tokens.css';
import { FileWarning } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { DEFAULT_STORYBOOK_URL } from '../../common/canvas/storybook-address.ts';
import { isRefusal } from '../../common/project/project-commands.ts';
import type { PendingInspiration } from '../../common/project/project-scaffold.ts';
import { isFontFault } from '../../common/tokens/font-config.ts';
import { useAgentRunning } from '../agent/run.ts';
import { requestWork } from '../branches/work-gate.ts';
import { Button, EmptyState, Spinner } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { FigmaImportDialog, type FigmaSource } from './dialogs/figma-import-dialog.tsx';
import { FontConfigPanel } from './dialogs/font-config-panel.tsx';
import { BrandBar } from './page/brand-bar.tsx';
import { GeneratorPanel } from './page/generator-panel.tsx';
import { LayerBar } from './page/layer-bar.tsx';
import { LayerTokens } from './page/layer-tokens.tsx';
import { Notices } from './page/notices.tsx';
import { PreviewPanel } from './page/preview-panel.tsx';
import { TokenSaveBar } from './page/token-save-bar.tsx';
import { UnsavedChanges } from './page/unsaved-changes.tsx';
import { useBrands } from './page/use-brands.tsx';
import { type FirstRunStage, useGenerator } from './page/use-generator.ts';
import { type TokenManagerHandle, useRefreshHandle } from './page/use-refresh-handle.ts';
import { useTokenKeys } from './page/use-token-keys.ts';
import { gatedEdits } from './state/edit-gate.ts';
import { INITIAL_STATE } from './state/editor-state.ts';
import { type TokenEditor, useTokenManager } from './state/token-editor.ts';

export type { FigmaSource, FirstRunStage, TokenManagerHandle };

/**
 * Every prop is optional. A storybookBaseUrl that is left out becomes the default address, but
 * null stays null, since default parameters replace only undefined.
 */
export interface TokenManagerProps {
  /** The page is the one shown. It stays mounted while another one is. */
  visible?: boolean;
  /** Null while nobody knows it. */
  storybookBaseUrl?: string | null;
  /** What a project that was just created is to look like. The agent begins with it by itself… */
  firstRun?: PendingInspiration | null;
  /** …and tells, since another page of tokens must not begin with it again. */
  onFirstRun?: () => void;
  /** How it stands since then. */
  onFirstRunStage?: (stage: FirstRunStage) => void;
  /** Left out where there is no way into Figma. */
  figma?: FigmaSource;
  onHandleReady?: (handle: TokenManagerHandle) => void;
}

export function TokenManager({
  visible = true,
  storybookBaseUrl = DEFAULT_STORYBOOK_URL,
  firstRun = null,
  onFirstRun,
  onFirstRunStage,
  figma,
  onHandleReady,
}: TokenManagerProps) {
  // All hooks of this component have to stay above the early returns further down. React matches
  // hooks by call order, which would differ between a waiting and a loaded page.
  const editor = useTokenManager();
  // The wrapper is made again only for another editor, so its identity holds across renders.
  const edits = useMemo(() => gatedEdits(editor), [editor]);
  useRefreshHandle(editor, visible, onHandleReady);
  useTokenKeys(editor, visible);

  // A counter that PreviewPanel receives as its version. The updater form counts on from the
  // latest value, so two calls in a row go from 3 to 5 even from callbacks of an older render.
  const [previewVersion, setPreviewVersion] = useState(0);
  const reloadPreview = () => setPreviewVersion((version) => version + 1);
  const generator = useGenerator({ editor, firstRun, onFirstRun, onFirstRunStage, onChange: reloadPreview });
  // The studio's agent may write tokens of the active brand, too.
  const isAgentRunning = useAgentRunning();
  const isGenerating = useStore(generator.agent.state, (now) => now.isRunning);
  const brands = useBrands({ editor, onSwitched: reloadPreview, onGenerate: () => generator.open(() => {}) });
  const [dialog, setDialog] = useState<'fonts' | 'figma' | null>(null);

  // Compared by identity, not by content: any documents object other than the initial one counts
  // as loaded, even if it holds nothing.
  const hasTokens = useStore(editor.state, (now) => now.documents !== INITIAL_STATE.documents);
  const isLoading = useStore(editor.state, (now) => now.isLoading);
  const mode = useStore(editor.state, (now) => now.activeMode);
  // Either is enough: edits not saved yet, or saved ones that no build has taken in.
  const isBehind = useStore(editor.state, (now) => now.isDirty || now.isUnbuilt);
  if (brands.isBusy) return <Waiting>Switching brand...</Waiting>;
  // Tokens that are there stay on screen during a later load. The waiting view appears only when
  // there is nothing to show, and the error view only once loading has ended without documents.
  if (!hasTokens) return isLoading ? <Waiting>Loading tokens...</Waiting> : <Unreadable editor={editor} />;

  // Shared by both build buttons. The save bar drops the result, while the brand bar passes
  // through buildAndRepair, which needs it.
  const build = async () => {
    const result = await editor.build();
    reloadPreview();
    return result;
  };
  // Sorts a failed build by what can be done about it. The state is read from the store after the
  // await, because values captured at render time may be outdated by then. A refusal ends here as
  // well.
  const buildAndRepair = async () => {
    const result = await build();
    // What couldn't be saved isn't in the files that the agent would repair.
    if (result.ok || editor.state.get().isDirty || isRefusal(result.error)) return;
    // Has to come before the agent: a font fault is for the user to settle in the dialog, and
    // healBuild would otherwise be started for it.
    if (isFontFault(result.error)) {
      setDialog('fonts');
      return;
    }
    generator.open((agent) => void agent.healBuild(result.error));
  };
  return (
    <div className="token-manager">
      <BrandBar
        editor={editor}
        isGeneratorOpen={generator.isOpen}
        isAgentRunning={isGenerating || isAgentRunning}
        onSwitchBrand={brands.switchTo}
        onNewBrand={brands.askForNew}
        onDeleteBrand={brands.askForDeletion}
        onToggleGenerator={() =>
          generator.isOpen ? generator.close() : requestWork({ prompt: 'token theme' }, () => generator.open())
        }
        onImport={figma && (() => setDialog('figma'))}
        onFonts={() => setDialog('fonts')}
        onBuild={buildAndRepair}
      />
      <LayerBar editor={editor} />
      <Notices editor={editor} onFonts={() => setDialog('fonts')} />
      <div className={`token-manager__body ${generator.isOpen ? 'token-manager__body--generates' : ''}`.trim()}>
        <div className="token-manager__tokens">
          <LayerTokens editor={editor} edits={edits} />
          {/* Before the preview, whose whole Storybook the keyboard would have to pass. */}
          <SaveBar editor={editor} onBuild={() => void build()} />
        </div>
        {generator.isOpen ? (
          <GeneratorPanel key={generator.opening} editor={editor} agent={generator.agent} onDone={generator.close} />
        ) : (
          <PreviewPanel
            storybookBaseUrl={storybookBaseUrl}
            mode={mode}
            version={previewVersion}
            visible={visible}
            isBehind={isBehind}
            onShown={generator.noteLookSeen}
          />
        )}
      </div>
      {brands.dialogs}
      {dialog === 'fonts' && (
        <Fonts editor={editor} onChange={edits.updateFontConfig} onClose={() => setDialog(null)} />
      )}
      {dialog === 'figma' && figma && (
        <FigmaImportDialog
          source={figma}
          onImport={(variables) => {
            // The dialog closes before the work is requested, so it is gone whatever becomes of
            // the request. The import itself runs only from the callback, once the generator opens
            // and hands over its agent.
            setDialog(null);
            requestWork({ prompt: 'figma token import' }, () =>
              generator.open((agent) => void agent.importFromFigma(variables)),
            );
          }}
          onClose={() => setDialog(null)}
        />
      )}
    </div>
  );
}

/**
 * Subscribes to the saving state by itself, so TokenManager needs no selectors for it. The count
 * adds the fonts as one: three edits and changed fonts make 4, changed fonts alone make 1.
 */
function SaveBar({ editor, onBuild }: { editor: TokenEditor; onBuild: () => void }) {
  // A change of the fonts is one more thing that would be lost.
  const count = useStore(editor.state, (now) => now.edits.size + Number(now.fontsChanged));
  const isSaving = useStore(editor.state, (now) => now.isSaving);
  const isBuilding = useStore(editor.state, (now) => now.isBuilding);
  const done = useStore(editor.state, (now) => now.done);
  return (
    <TokenSaveBar
      count={count}
      done={done}
      isSaving={isSaving}
      isBuilding={isBuilding}
      onSave={() => void editor.save()}
      onBuild={onBuild}
    >
      <UnsavedChanges editor={editor} />
    </TokenSaveBar>
  );
}

/**
 * The two omitted props come from the store inside Fonts, so a caller can't pass them and override
 * the store's values through the spread.
 */
type FontsProps = Omit<React.ComponentProps<typeof FontConfigPanel>, 'config' | 'folder'> & { editor: TokenEditor };

function Fonts({ editor, ...on }: FontsProps) {
  const config = useStore(editor.state, (now) => now.fontConfig);
  const folder = useStore(editor.state, (now) => now.layout.fontFolder);
  return <FontConfigPanel config={config} folder={folder} {...on} />;
}

/**
 * The wrapper's status role already announces the text, which is why the spinner's own
 * announcement is turned off.
 */
function Waiting({ children }: { children: ReactNode }) {
  return (
    <div className="token-manager token-manager--waiting" role="status">
      <Spinner announce={false} />
      {children}
    </div>
  );
}

/**
 * Shown when loading ended without documents. A refresh that brings some makes hasTokens true, and
 * TokenManager then draws the page in place of this.
 */
function Unreadable({ editor }: { editor: TokenEditor }) {
  return (
    <div className="token-manager token-manager--waiting">
      <EmptyState
        icon={FileWarning}
        title="The tokens can't be read"
        description={useStore(editor.state, (now) => now.unreadable)}
        actions={
          <Button variant="secondary" size="small" onClick={() => void editor.refresh()}>
            Try again
          </Button>
        }
      />
    </div>
  );
}
