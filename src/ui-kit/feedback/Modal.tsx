import { cloneElement, type ComponentProps, type ReactElement, type ReactNode, useId } from 'react';
import type { ButtonProps } from '../base/Button';
import { IconButton } from '../base/IconButton';
import { classNames } from '../class-names';
import { useScrollStop } from '../hooks/useScrollStop';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { isComposing } from '../inputs/is-composing';

export interface ModalProps extends ComponentProps<'div'> {
  title?: string;
  width?: number;
  /** Buttons whose `action` says which of the two handlers they call. */
  footer?: ReactElement<ButtonProps>[];
  onOk?: () => void | Promise<void>;
  /** The close control calls it too. The caller closes the dialog. */
  onCancel?: () => void | Promise<void>;
  closable?: boolean;
  /** "back": it was opened from another dialog, to which its control returns. */
  modalType?: 'back';
}

type Handler = ModalProps['onOk'];

async function run(handler: Handler) {
  try {
    await handler?.();
  } catch (error) {
    console.error('the action of a dialog failed', error);
  }
}

const ModalContent = ({ children }: { children: ReactNode }) => (
  <div {...useScrollStop<HTMLDivElement>(children)} className="modal-content">
    {children}
  </div>
);

/** The frame of a dialog. `ModalMask` puts it over the page. */
export function Modal({
  title,
  width,
  footer = [],
  onOk,
  onCancel,
  closable = true,
  modalType,
  className,
  style,
  children,
  ...rest
}: ModalProps) {
  const titleId = useId();
  const goesBack = modalType === 'back';
  const handlers = { ok: onOk, cancel: onCancel };
  return (
    <div
      role="dialog"
      aria-labelledby={titleId}
      tabIndex={-1}
      onKeyDown={(event) => {
        if (event.key === 'Escape' && !event.defaultPrevented && !isComposing(event) && closable)
          void run(onCancel);
      }}
      {...rest}
      className={classNames('modal', goesBack && 'modal-back', className)}
      style={{ width, ...style }}
    >
      <div className="modal-title">
        <h2 id={titleId} className="modal-title-text" title={title}>
          {title}
        </h2>
        {closable && (
          <IconButton
            className="modal-title-close"
            icon={<Icon type={goesBack ? 'backward' : 'close'} />}
            label={transI18n(goesBack ? 'nav.back' : 'close')}
            onClick={() => void run(onCancel)}
          />
        )}
      </div>
      <ModalContent>{children}</ModalContent>
      {footer.length > 0 && (
        <div className="modal-footer">
          {footer.map((button, index) => {
            const { action } = button.props;
            return cloneElement(button, { key: index, onClick: () => action && run(handlers[action]) });
          })}
        </div>
      )}
    </div>
  );
}
