import text from './terms-of-service.md?raw';

/** With CRLF, so that a copy reads right in every editor. */
export const TERMS_OF_SERVICE = text.replaceAll('\n', '\r\n');
