import { Button } from '../base/Button';
import { transI18n } from '../i18n/translator';
import { Input, type InputProps } from '../inputs/Input';
import { Select } from '../inputs/Select';
import { roles, scenarios } from './choices';
import { HOME_NAME, type HomeProps } from './home-props';
import { LanguageSelect, RegionSelect } from './PlaceSelects';

const isComplete = ({ userId, roomId, userName = '', roomName = '', role, scenario }: HomeProps) =>
  Boolean(userId && roomId && role && scenario) && HOME_NAME.test(userName) && HOME_NAME.test(roomName);

interface TextFieldProps {
  label: string;
  placeholder: string;
  value?: string;
  onChange?: (text: string) => unknown;
}

const TextField = ({
  label,
  placeholder,
  value,
  onChange,
  ...rest
}: TextFieldProps & Pick<InputProps, 'maxLength' | 'autoFocus'>) => (
  <Input
    prefix={label}
    placeholder={transI18n(placeholder)}
    value={value}
    onChange={(event) => onChange?.(event.target.value)}
    {...rest}
  />
);

const NameField = (props: TextFieldProps & Pick<InputProps, 'autoFocus' | 'autoCapitalize'>) => (
  <TextField
    {...props}
    {...{
      maxLength: 20,
      rule: HOME_NAME,
      errorMsg: transI18n('home.input-error-msg'),
      errorMsgPositionLeft: 75,
    }}
  />
);

/** The ids, which otherwise follow from the names. */
const IdFields = ({ roomId, userId, onChangeRoomId, onChangeUserId }: HomeProps) => (
  <>
    <TextField
      label="RoomId"
      placeholder="home.roomId_placeholder"
      value={roomId}
      onChange={onChangeRoomId}
    />
    <TextField
      label="UserId"
      placeholder="home.userId_placeholder"
      value={userId}
      onChange={onChangeUserId}
    />
  </>
);

export function HomeForm(props: HomeProps) {
  const { debug = false, roomName, userName, scenario, role, duration = '', version = '' } = props;
  const { language, region, onChangeLanguage, onChangeRegion } = props;
  return (
    <form
      className="home-form"
      onSubmit={(event) => {
        event.preventDefault();
        props.onClick?.();
      }}
    >
      {debug && <IdFields {...props} />}
      <NameField
        autoFocus
        // A phone would write "Math", which is another room than "math".
        autoCapitalize="none"
        label={transI18n('home.roomName')}
        placeholder="home.roomName_placeholder"
        value={roomName}
        onChange={props.onChangeRoomName}
      />
      <NameField
        label={transI18n('home.nickName')}
        placeholder="home.nickName_placeholder"
        value={userName}
        onChange={props.onChangeUserName}
      />
      <Select
        prefix={transI18n('home.roomType')}
        placeholder={transI18n('home.roomType_placeholder')}
        options={scenarios()}
        value={scenario}
        onChange={props.onChangeScenario}
      />
      <Select
        prefix={transI18n('home.role')}
        placeholder={transI18n('home.role_placeholder')}
        options={roles()}
        value={role}
        onChange={props.onChangeRole}
      />
      {debug && (
        <>
          <LanguageSelect {...{ language, onChangeLanguage }} prefix={transI18n('home.language')} />
          <RegionSelect {...{ region, onChangeRegion }} prefix={transI18n('home.region')} />
        </>
      )}
      <Input
        disabled
        prefix={transI18n('home.duration')}
        value={`${duration}${transI18n('home.duration_unit')}`}
      />
      <Button submits size="lg" disabled={!isComplete(props)}>
        {transI18n('home.enter_classroom')}
      </Button>
      <div className="home-version">Version: Tovra Classroom_{version}</div>
    </form>
  );
}
