export { OneToOneRoomPage } from './OneToOneRoomPage';
export { BigClassRoomPage, MidClassRoomPage } from './PodiumRoom';
