import { previewReadiness } from '../common/contract/preview-readiness.ts';
import { observePreview } from '../lib/diagnostics/preview-readiness.ts';
import { type Desktop, serve } from './serve.ts';

/** Only the window's own page has the bridge, so a frame inside it can't ask. */
export const registerPreviewMetrics = ({ window }: Desktop) =>
  serve(previewReadiness, { observePreview: (address) => observePreview(window, address) });
