import { type ComponentProps, useState } from 'react';
import { Chat, HandsUpManager, HandsUpSender } from '../..';
import { Item } from '../Item';

const message = (id: number, username: string, content: string, isOwn = false, role = '2') => ({
  id: String(id),
  uid: username,
  timestamp: id,
  username,
  content,
  isOwn,
  role,
});

const MESSAGES = [
  message(1, 'Kofi Mensah', 'Is it 12?'),
  message(2, 'Lucía Ferrer', 'I got 15, five in each part'),
  message(3, 'Maya Lindqvist', 'Good. How did you find the five?', true, '1'),
  message(4, 'Ada Whitfield', '20 shared by 4', false, '3'),
  message(5, 'Aleksandra Wiśniewska-Kowalczyk', 'Can I draw it on the board?'),
  message(6, 'Maya Lindqvist', 'Yes, you have the pen now.', true, '1'),
];

function Talk(props: ComponentProps<typeof Chat>) {
  const [text, setText] = useState(props.chatText);
  const [canChatting, setChatting] = useState(props.canChatting ?? true);
  return (
    <div className="gallery-chat">
      <Chat
        {...props}
        {...{ canChatting }}
        chatText={text}
        onText={setText}
        onSend={() => setText('')}
        onCanChattingChange={(can) => setChatting(!can)}
      />
    </div>
  );
}

function Hands() {
  const [count, setCount] = useState(2);
  const students = ['Chloé Marchand', 'Benjamin Achterberg-Oosterhuis'].map((userName) => ({
    userName,
    userUuid: userName,
    coVideo: false,
  }));
  return (
    <div className="gallery-line">
      <HandsUpManager onlineUserCount={15} />
      <HandsUpManager
        processUserCount={count}
        onlineUserCount={15}
        state="actived"
        studentList={students}
        onClick={() => setCount(count + 1)}
      />
    </div>
  );
}

export default function Talks() {
  return (
    <section className="gallery gallery-room">
      <Item title="Chat of a host">
        <Talk messages={MESSAGES} isHost />
      </Item>
      <Item title="Messages on their way, a long one">
        <Talk
          messages={[
            { ...message(1, 'Kofi Mensah', 'all of it\n'.repeat(20)), role: '2' },
            { ...message(2, 'Ada Whitfield', 'Is it 12?', true, '3'), delivery: 'failed' },
            { ...message(3, 'Ada Whitfield', 'Or 13?', true, '3'), delivery: 'sending' },
          ]}
        />
      </Item>
      <Item title="Empty">
        <Talk isHost />
      </Item>
      <Item title="Students muted, as a student">
        <Talk messages={MESSAGES.slice(2, 4)} canChatting={false} />
      </Item>
      <Item title="Floating in full screen">
        <Talk messages={MESSAGES} isHost showCloseIcon chatText="Open the homework sheet" />
      </Item>
      <Item title="Small">
        <div className="gallery-line">
          <Chat collapse />
          <Chat collapse unreadCount={7} />
          <Chat collapse unreadCount={250} />
        </div>
      </Item>
      <Item title="Hands">
        <Hands />
        <div className="gallery-line">
          <HandsUpSender />
          <HandsUpSender state="actived" />
          <HandsUpSender state="forbidden" />
        </div>
      </Item>
    </section>
  );
}
