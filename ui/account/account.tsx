export { AccountMenu, type AccountMenuProps } from './account-menu.tsx';
export { FeedbackDialog, type FeedbackDialogProps } from './feedback-dialog.tsx';
export * from './hosted-account.ts';
export { signInToCorvalen } from './sign-in.ts';
export { SUPPORT_EMAIL, SUPPORT_PAGE_URL } from './support.ts';
