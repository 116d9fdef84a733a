import { type KeyboardEvent, useEffect, useRef } from 'react';
import { Button } from '../base/Button';
import { Loading, type UploadItem } from '../feedback/Loading';
import { Modal } from '../feedback/Modal';
import { transI18n } from '../i18n/translator';
import { Icon } from '../icon/Icon';
import { IconBox } from '../icon/IconBox';

export interface UploadWindowProps {
  item: UploadItem;
  /** Why it has failed, in the user's language. */
  failure?: string;
  /** The user gives the file up, on its way or after its failure. */
  onCancel: () => void;
  /** Only where the same file may get through. */
  onRetry?: () => void;
}

const WIDTH = 450;

/** The keyboard was on the upload button, which is off meanwhile: it comes here, and goes back to the panel. */
function useKeyboard() {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const panel = box.current?.parentElement?.closest<HTMLElement>('[role="dialog"]');
    box.current?.focus({ preventScroll: true });
    return () => {
      if (document.activeElement === document.body) panel?.focus();
    };
  }, []);
  return box;
}

function Failure({ item, failure, onCancel, onRetry }: UploadWindowProps) {
  const closeAlone = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    onCancel();
  };
  return (
    <Modal
      ref={useKeyboard()}
      title={transI18n('cloud.upload_failed')}
      width={WIDTH}
      onCancel={onCancel}
      onOk={onRetry}
      onKeyDown={closeAlone}
      footer={[
        <Button key="cancel" type="secondary" action="cancel">
          {transI18n('toast.cancel')}
        </Button>,
        ...(onRetry
          ? [
              <Button key="retry" action="ok">
                {transI18n('cloud.retry')}
              </Button>,
            ]
          : []),
      ]}
    >
      <div className="upload-item">
        <IconBox iconType={item.iconType.replace('format-', '')} />
        <span className="upload-name" title={item.fileName}>
          {item.fileName}
        </span>
        <span className="upload-size">{item.fileSize}</span>
      </div>
      <div role="alert" className="cloud-failure">
        <Icon type="red-caution" size={18} />
        {failure}
      </div>
    </Modal>
  );
}

function UnderWay({ item, onCancel }: UploadWindowProps) {
  return (
    <Modal ref={useKeyboard()} title={transI18n('cloud.upload')} width={WIDTH} closable={false}>
      <Loading hasLoadingGif={false} uploadItemList={[item]} onClick={onCancel} />
    </Modal>
  );
}

/** One file on its way into the cloud disk, or why it didn't get there. */
export const UploadWindow = (props: UploadWindowProps) =>
  props.failure === undefined ? <UnderWay {...props} /> : <Failure {...props} />;
