import { useState } from 'react';
import {
  Button,
  CheckBox,
  Icon,
  IconButton,
  Input,
  Placeholder,
  Progress,
  Select,
  Toast,
  transI18n,
} from '../..';
import { SearchInput } from '../../inputs/SearchInput';
import { Slider } from '../../inputs/Slider';
import { Item } from '../Item';

const BUTTONS = ['primary', 'secondary', 'ghost', 'danger'] as const;
const MICROPHONES = ['Default', 'Headset Microphone (Poly Voyager Focus 2)', 'Integrated Microphone'].map(
  (label) => ({ label, value: label }),
);

function Room({ start = '' }) {
  const [room, setRoom] = useState(start);
  return (
    <div className="gallery-line">
      <Input
        prefix={transI18n('home.roomName')}
        placeholder={transI18n('home.roomName_placeholder')}
        value={room}
        rule={/^[a-zA-Z0-9]{1,20}$/}
        errorMsg={transI18n('home.input-error-msg')}
        errorMsgPositionLeft={75}
        onChange={(event) => setRoom(event.target.value)}
      />
    </div>
  );
}

function Microphones({ isSearchable = false }) {
  const [microphone, setMicrophone] = useState('Default');
  return (
    <Select
      aria-label={transI18n('media.microphone')}
      options={MICROPHONES}
      value={microphone}
      isSearchable={isSearchable}
      onChange={setMicrophone}
    />
  );
}

export default function Controls() {
  return (
    <section className="gallery">
      <Item title="Buttons" style={{ width: 460 }}>
        {BUTTONS.map((type) => (
          <div key={type} className="gallery-line">
            <Button type={type}>{transI18n('toast.confirm')}</Button>
            <Button type={type} disabled>
              {transI18n('toast.confirm')}
            </Button>
          </div>
        ))}
        <Button size="lg">{transI18n('home.enter_classroom')}</Button>
      </Item>
      <Item title="Toasts" style={{ width: 520 }}>
        <div className="gallery-line">
          <Toast>{transI18n('co_video.hands_up_requsted')}</Toast>
        </div>
        <div className="gallery-line">
          <Toast type="warning">{transI18n('co_video.hands_up_cancelled')}</Toast>
        </div>
        <div className="gallery-line">
          <Toast type="error">{transI18n('toast.class_is_end', { reason: '5 mins' })}</Toast>
        </div>
        <Toast type="error">
          {transI18n('error.unknown', { errCode: 1, message: 'long text '.repeat(12) })}
        </Toast>
      </Item>
      <Item title="Fields" style={{ width: 280, marginRight: 180 }}>
        <Room />
        <Room start="math" />
        <div className="gallery-line">
          <Input
            prefix={transI18n('home.duration')}
            value={`30${transI18n('home.duration_unit')}`}
            disabled
          />
        </div>
        <SearchInput
          prefix={<Icon type="search" size={18} />}
          inputPrefixWidth={32}
          placeholder={transI18n('scaffold.search')}
          onSearch={() => {}}
        />
      </Item>
      <Item title="Selects" style={{ width: 318 }}>
        <div className="gallery-line">
          <Microphones />
        </div>
        <div className="gallery-line">
          <Microphones isSearchable />
        </div>
        <Select
          prefix={transI18n('home.role')}
          placeholder={transI18n('home.role_placeholder')}
          options={[]}
        />
      </Item>
      <Item title="Icon buttons: rest, chosen, off, not allowed" style={{ width: 460 }}>
        <div className="gallery-line">
          <IconButton icon={<Icon type="camera" />} label={transI18n('Close Camera')} />
          <IconButton icon={<Icon type="camera" />} label={transI18n('Close Camera')} isActive />
          <IconButton
            icon={<Icon type="camera-off" color="var(--danger)" />}
            label={transI18n('Open Camera')}
          />
          <IconButton icon={<Icon type="camera-off" />} label={transI18n('Open Camera')} disabled />
          <IconButton
            icon={<Icon type="share-screen" />}
            buttonText={transI18n('scaffold.stop_screen_share')}
            buttonTextColor="var(--danger-strong)"
          />
        </div>
      </Item>
      <Item title="Check boxes, radios, slider" style={{ width: 460 }}>
        <div className="gallery-line">
          <CheckBox aria-label="off" />
          <CheckBox aria-label="on" defaultChecked />
          <CheckBox aria-label="some" indeterminate />
          <input type="radio" className="form-radio" name="radio" aria-label="one" />
          <input type="radio" className="form-radio" name="radio" aria-label="two" defaultChecked />
          <Slider aria-label={transI18n('media.volume')} defaultValue={50} />
        </div>
      </Item>
      <Item title="Empty list, download row" style={{ width: 460 }}>
        <div className="gallery-line">
          <Placeholder placeholderType="noFile" />
          <Progress type="download" width={60} progress={62} />
          62%
          <Button type="secondary">{transI18n('cloud.download')}</Button>
          <Button type="ghost" disabled>
            {transI18n('cloud.delete')}
          </Button>
        </div>
      </Item>
      <Item title="Other empty places" style={{ width: 460 }}>
        <div className="gallery-line">
          <Placeholder placeholderDesc={transI18n('placeholder.empty_chat')} />
          <Placeholder placeholderType="cameraBroken" />
          <Placeholder placeholderType="cameraClose" />
          <Placeholder placeholderType="noBody" />
        </div>
      </Item>
    </section>
  );
}
