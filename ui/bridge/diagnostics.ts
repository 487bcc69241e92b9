/*
 * Reads and changes the diagnostics preferences, with no reshaping of requests or replies.
 */
import { diagnostics } from '../../common/contract/diagnostics.ts';
import { client } from './client.ts';

export const getDiagnosticsPreferences = client(diagnostics.getDiagnosticsPreferences);
export const configureDiagnostics = client(diagnostics.configureDiagnostics);
