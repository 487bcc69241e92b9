import { diagnostics } from '../../common/contract/diagnostics.ts';
import { previewReadiness } from '../../common/contract/preview-readiness.ts';
import { client } from './client.ts';

export const getDiagnosticsPreferences = client(diagnostics.getDiagnosticsPreferences);
export const configureDiagnostics = client(diagnostics.configureDiagnostics);
export const observePreview = client(previewReadiness.observePreview);
