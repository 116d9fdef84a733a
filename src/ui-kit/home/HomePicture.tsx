interface PersonProps {
  x: number;
  wall: string;
  skin: string;
  hair: string;
  shirt: string;
  /** Outline of the hair behind the face, and of the part that falls over it. */
  back?: string;
  front: string;
}

const SHORT_HAIR = 'M41 50c-3-17 3-30 14-30s17 13 15 30l-3-14c-7 0-17 1-23-1z';
const LONG_HAIR = 'M43 44c0-14 5-23 12-23s12 9 12 23c-3-6-7-9-12-12-5 3-9 6-12 12z';
const LONG_HAIR_BACK = 'M55 20c13 0 18 11 18 26 0 12-1 18-4 23H41c-3-5-4-11-4-23 0-15 5-26 18-26z';

function Person({ x, wall, skin, hair, shirt, back, front }: PersonProps) {
  return (
    <svg x={x} y="72" width="110" height="92" viewBox="0 0 110 92">
      <rect width="110" height="92" rx="12" fill={wall} />
      {back && <path d={back} fill={hair} />}
      <path d="M49 52h12v16H49z" fill={skin} />
      <path d="M49 55h12v6q-6 5-12 0z" opacity=".14" />
      <path d="M24 92c0-18 11-28 25-28q6 5 12 0c14 0 25 10 25 28z" fill={shirt} />
      <ellipse cx="55" cy="43" rx="11.5" ry="14.5" fill={skin} />
      <path d={front} fill={hair} />
      <path d="M51 49q4 2.5 8 0" fill="none" stroke="#7a4a34" strokeLinecap="round" />
      <circle cx="50.5" cy="43" r="1" fill="#4a3428" />
      <circle cx="59.5" cy="43" r="1" fill="#4a3428" />
    </svg>
  );
}

/** A class at a glance: three faces and a board. */
export function HomePicture() {
  return (
    <svg className="home-picture" viewBox="0 2 424 412" preserveAspectRatio="xMidYMid meet" aria-hidden>
      <Person x={40} wall="#b4c4d2" skin="#c98f6b" hair="#221d1e" shirt="#dba544" front={SHORT_HAIR} />
      <Person
        x={157}
        wall="#d6beb3"
        skin="#f0c8ab"
        hair="#a5672f"
        shirt="#71907b"
        front={LONG_HAIR}
        back={LONG_HAIR_BACK}
      />
      <Person x={274} wall="#d8ccb0" skin="#e0a882" hair="#27201f" shirt="#7e5d8c" front={SHORT_HAIR} />
      <rect className="home-picture-board" x="40" y="172" width="344" height="172" rx="12" />
      <g fill="none" strokeWidth="4" strokeLinecap="round" strokeLinejoin="round">
        <path className="home-picture-axes" strokeWidth="3" d="M76 208v100h124" />
        <path
          className="home-picture-curve"
          d="M80 296c28-3 36-66 60-66 15 0 24 18 34 18 8 0 15-13 22-28M248 294l16 14 34-38"
        />
        <circle className="home-picture-mark" strokeWidth="3" cx="142" cy="230" r="13" />
        <path className="home-picture-lines" strokeWidth="7" d="M246 220h92M246 242h64" />
      </g>
    </svg>
  );
}
