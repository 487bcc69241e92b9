/*
 * Draws the header of a Storybook preview: the component's name, a link to the page in a new tab,
 * a button that restores the preview and, where there is a way back to the canvas, the renderer
 * toggle and a note. It keeps no state, so the caller supplies the address and does the restoring.
 */
import { ExternalLink, Info, RotateCw } from 'lucide-react';
import { Button, Icon, PaneTitle } from '../../kit/kit.ts';
import { RendererToggle } from './renderer-toggle.tsx';

interface PreviewHeaderProps {
  componentName: string;
  /** The address of what is shown, with Storybook's own navigation. */
  page: string;
  /**
   * Shown in full only as the tooltip of a short label. Null or an empty text leaves the label
   * out.
   */
  notice?: string | null;
  /**
   * Decides whether the toggle and the note appear at all. Both the toggle and the note's button
   * call it.
   */
  onUseCanvas?: () => void;
  onRestore: () => void;
}

export function PreviewHeader({ componentName, page, notice, onUseCanvas, onRestore }: PreviewHeaderProps) {
  return (
    <>
      <header className="live-preview__header">
        <PaneTitle name={componentName} detail="Storybook" />
        <div className="live-preview__tools">
          {onUseCanvas && <RendererToggle value="storybook" onChange={onUseCanvas} />}
          {notice && (
            <span className="live-preview__notice" title={notice}>
              <Icon icon={Info} size="small" />
              Storybook view
            </span>
          )}
          <Button
            variant="ghost"
            size="small"
            href={page}
            target="_blank"
            rel="noreferrer"
            title="Open in Storybook"
            trailingIcon={<Icon icon={ExternalLink} size="small" />}
          >
            Storybook
          </Button>
          <Button
            className="live-preview__restore"
            variant="ghost"
            size="small"
            aria-label="Restore preview"
            title="Restore preview"
            leadingIcon={<Icon icon={RotateCw} size="small" />}
            onClick={onRestore}
          />
        </div>
      </header>
      {onUseCanvas && (
        <div className="live-preview__note">
          This is the reference Storybook. Go back to the Canvas to inspect tokens, measure spacing and give the AI
          context.
          <Button variant="secondary" size="small" onClick={onUseCanvas}>
            Back to Canvas
          </Button>
        </div>
      )}
    </>
  );
}
