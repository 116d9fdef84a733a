import { useState } from 'react';
import { Button, Modal, Pretest, Roster, type RosterRow, Setting, StudentRoster, transI18n } from '../..';
import { Item } from '../Item';

const devices = (...labels: string[]) => labels.map((label) => ({ label, deviceId: label }));

const DEVICES = {
  cameraList: devices('Integrated Camera (04f2:b6d9)'),
  microphoneList: devices('Default - Headset Microphone (Poly Voyager Focus 2)', 'Integrated Microphone'),
  speakerList: devices('Default'),
  cameraId: 'Integrated Camera (04f2:b6d9)',
  microphoneId: 'Default - Headset Microphone (Poly Voyager Focus 2)',
  speakerId: 'Default',
};

const row = (name: string, on = '', stars = 0): RosterRow => ({
  uid: name,
  name,
  onPodium: on !== '',
  whiteboardGranted: on.includes('b'),
  cameraEnabled: on.includes('c'),
  micEnabled: on.includes('m'),
  stars,
});

const USERS = [
  row('Ines Duarte'),
  row('Lucía Ferrer', 'pcm', 5),
  row('Benjamin Achterberg'),
  row('Aleksandra Wiśniewska-Kowalczyk', 'pbcm', 3),
  row('Chloé Marchand', '', 2),
  row('Kofi Mensah', 'pc', 1),
  row('Noah Brandt', 'pcm'),
  row('2 guests'),
];

const STUDENTS = [
  row('赵一诺'),
  row('孙宇轩'),
  row('陈思远', 'pc'),
  row('王子涵'),
  row('欧阳明月', 'pcm'),
  row('李佳怡'),
];

function Test({ isBroken = false }) {
  const [isMirror, setMirror] = useState(true);
  return (
    <Modal
      title={transI18n('pretest.settingTitle')}
      width={720}
      closable={false}
      footer={[<Button key="ok">{transI18n('pretest.finishTest')}</Button>]}
    >
      <Pretest
        {...DEVICES}
        {...{ isMirror }}
        microphoneLevel={isBroken ? 0 : 21}
        isNative={isBroken}
        cameraError={isBroken}
        microphoneError={isBroken}
        onSelectMirror={setMirror}
        videoComponent={<div className="gallery-preview" />}
      />
    </Modal>
  );
}

export default function Panels() {
  return (
    <section className="gallery gallery-dark">
      <Item title="Device test">
        <Test />
      </Item>
      <Item title="Device test of the desktop, with broken devices">
        <Test isBroken />
      </Item>
      <Item title="Devices in class">
        <Modal title={transI18n('pretest.settingTitle')} width={360}>
          <Setting {...DEVICES} hasMicrophoneVolume={false} hasSpeakerVolume={false} />
        </Modal>
      </Item>
      <Item title="Devices in class, with volumes">
        <Modal title={transI18n('pretest.settingTitle')} width={360}>
          <Setting {...DEVICES} />
        </Modal>
      </Item>
      <Item title="User list of a teacher">
        <Roster role="teacher" teacherName="Maya Lindqvist" dataSource={USERS} onClick={console.log} />
      </Item>
      <Item title="User list of a student">
        <Roster
          role="student"
          localUserUuid="Kofi Mensah"
          teacherName="Maya Lindqvist"
          dataSource={USERS}
          onClick={console.log}
        />
      </Item>
      <Item title="Student list">
        <StudentRoster
          title={transI18n('scaffold.student_list')}
          role="teacher"
          userType="teacher"
          teacherName="林晓雯"
          dataSource={STUDENTS}
          onClick={console.log}
        />
      </Item>
    </section>
  );
}
