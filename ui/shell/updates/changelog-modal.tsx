/*
 * Shows the changelog from its newest version on, as Markdown in a modal, and cuts that text out
 * only while `open` is true.
 */
import './changelog-modal.css';
import { Modal } from '../../kit/kit.ts';
import { Markdown } from '../../markdown/markdown.tsx';
import { changelogBody } from './changelog.ts';

export interface ChangelogModalProps {
  open: boolean;
  onClose: () => void;
}

export function ChangelogModal({ open, onClose }: ChangelogModalProps) {
  if (!open) return null;
  return (
    <Modal open onOpenChange={onClose} title="Changelog" closeLabel="Close" className="changelog-modal">
      <Markdown text={changelogBody()} />
    </Modal>
  );
}
