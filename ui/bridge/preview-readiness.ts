/*
 * Passes a request to observe the preview on to its operation.
 */
import { previewReadiness } from '../../common/contract/preview-readiness.ts';
import { client } from './client.ts';

export const observePreview = client(previewReadiness.observePreview);
