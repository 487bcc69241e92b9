/*
 * Loads the terms dialog by a dynamic import of its own.
 */
import { lazily } from '../lazily.tsx';

export const TermsModal = lazily(async () => (await import('./terms-modal.tsx')).TermsModal);
