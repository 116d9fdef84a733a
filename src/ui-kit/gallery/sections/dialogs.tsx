import { type ReactNode, useState } from 'react';
import { Button, Loading, Modal, ModalMask, ScreenShare, transI18n } from '../..';
import { Item } from '../Item';

const cancel = () => (
  <Button key="cancel" action="cancel" type="secondary">
    {transI18n('toast.cancel')}
  </Button>
);
const confirm = () => (
  <Button key="ok" action="ok">
    {transI18n('toast.confirm')}
  </Button>
);

/** A picture of a window, as the desktop gives them. */
const thumbnail = (color: string) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = color;
  pen.fillRect(0, 0, 320, 180);
  return canvas.toDataURL().split(',')[1];
};
const windows = [
  { id: '1', title: 'Fractions.pptx', image: thumbnail('#f2c7a5') },
  { id: '2', title: 'Browser', image: thumbnail('#bdd3ea') },
  { id: '3', title: 'A window without a picture but with a long title' },
];

function WindowPicker() {
  const [id, setId] = useState('1');
  return (
    <ScreenShare
      screenShareTitle="screen share"
      windowItems={windows}
      currentActiveId={id}
      onActiveItem={setId}
    />
  );
}

function Masked({ children }: { children: (close: () => void) => ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button onClick={() => setOpen(true)}>Open</Button>
      <ModalMask>{isOpen && children(() => setOpen(false))}</ModalMask>
    </>
  );
}

export default function Dialogs() {
  return (
    <section className="gallery gallery-dark">
      <Item title="Question">
        <Modal title={transI18n('toast.leave_room')} width={360} footer={[cancel(), confirm()]}>
          {transI18n('toast.quit_room')}
        </Modal>
      </Item>
      <Item title="Window picker">
        <Modal title={transI18n('toast.screen_share')} width={450} footer={[cancel(), confirm()]}>
          <WindowPicker />
        </Modal>
      </Item>
      <Item title="Opened from another dialog">
        <Modal title={transI18n('disclaimer.title')} width={560} modalType="back" style={{ height: 240 }}>
          {transI18n('disclaimer.content-a')}
          {transI18n('disclaimer.content-b')}
          {transI18n('disclaimer.content-c')}
        </Modal>
      </Item>
      <Item title="Upload, without a close control">
        <Modal title={transI18n('cloud.upload')} width={450} closable={false}>
          <Loading
            hasLoadingGif={false}
            uploadItemList={[
              {
                iconType: 'format-ppt',
                fileName: 'Angles and triangles, second part',
                fileSize: '24.6 MB',
                uploadComplete: false,
                currentProgress: 37,
              },
              {
                iconType: 'format-word',
                fileName: 'Homework',
                fileSize: '1.54 MB',
                uploadComplete: true,
                currentProgress: 100,
              },
            ]}
          />
        </Modal>
      </Item>
      <Item title="Over the page">
        <Masked>
          {(close) => (
            <Modal title="Open" width={300} footer={[cancel(), confirm()]} onOk={close} onCancel={close}>
              {transI18n('toast.sure_close_ppt')}
            </Modal>
          )}
        </Masked>
      </Item>
    </section>
  );
}
