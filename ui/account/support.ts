/**
 * Support contacts that the feedback dialog offers next to its form.
 */
export const SUPPORT_EMAIL = 'support@corvalen.app';
export const SUPPORT_PAGE_URL = 'https://corvalen.app/help';
