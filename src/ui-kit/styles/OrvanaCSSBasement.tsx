import base from '../base/base.css?inline';
import lists from '../base/lists.css?inline';
import board from '../board/board.css?inline';
import chat from '../chat/chat.css?inline';
import cloud from '../cloud/cloud.css?inline';
import devices from '../devices/devices.css?inline';
import feedback from '../feedback/feedback.css?inline';
import handsUp from '../hands-up/hands-up.css?inline';
import header from '../header/header.css?inline';
import home from '../home/home.css?inline';
import icon from '../icon/icon.css?inline';
import inputs from '../inputs/inputs.css?inline';
import layout from '../layout/layout.css?inline';
import popover from '../popover/popover.css?inline';
import rosters from '../rosters/rosters.css?inline';
import video from '../video/video.css?inline';
import root from './root.css?inline';
import { Rules } from './Rules';
import tokens from './tokens.css?inline';

const widgets = [icon, base, lists, inputs, layout, popover, feedback, board];
const panels = [header, video, chat, handsUp, rosters, cloud, devices, home];
const rules = [tokens, root, ...widgets, ...panels].join('\n');

/**
 * Brings the kit's rules into the classroom that it stands in. They travel as text inside the script, so that a
 * page of another origin needs no second file and no link to it. Each family of widgets has one file here.
 */
export function OrvanaCSSBasement() {
  return <Rules>{rules}</Rules>;
}
