import type { ReactNode } from 'react';
import { Modal } from './modal.tsx';

export interface ModalDialogProps {
  title: ReactNode;
  /** Called however the dialog is dismissed. */
  onClose: () => void;
  footer?: ReactNode;
  /** The width that the content asks for, in pixels; the nearest of the kit's own widths is taken. */
  width?: number;
  children?: ReactNode;
}

/** A dialog that is open for as long as it is rendered. */
export function ModalDialog({ title, onClose, footer, width, children }: ModalDialogProps) {
  const size = width !== undefined && width <= 480 ? 'small' : 'medium';
  return (
    <Modal open onOpenChange={() => onClose()} title={title} footer={footer} size={size}>
      {children}
    </Modal>
  );
}
ModalDialog.displayName = 'ModalDialog';
