import { useState } from 'react';
import { changeLanguage, Home, type HomeLanguage, type HomeProps } from '../..';

export default function HomePage() {
  const [values, setValues] = useState<HomeProps>({
    roomName: 'math',
    userName: 'maya',
    scenario: 'mid-class',
    role: 'teacher',
    region: 'NA',
    duration: 30,
  });
  const [language, setLanguage] = useState<HomeLanguage>('en');
  const set = (change: HomeProps) => setValues({ ...values, ...change });
  return (
    <div className="gallery-home">
      <Home
        {...{ ...values, language }}
        roomId="math4"
        userId="maya1"
        version="1.1.0"
        SDKVersion="4.5.0"
        publishDate="2021-07-04"
        onChangeRoomName={(roomName) => set({ roomName })}
        onChangeUserName={(userName) => set({ userName })}
        onChangeScenario={(scenario) => set({ scenario })}
        onChangeRole={(role) => set({ role })}
        onChangeRegion={(region) => set({ region })}
        onChangeLanguage={(next) => {
          changeLanguage(next);
          setLanguage(next);
        }}
        onClick={() => console.log('enter')}
      />
    </div>
  );
}
