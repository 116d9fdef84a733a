import type { Tool } from '../../../ui-kit';
import { ColorsTool } from './ColorsTool';
import { PensTool } from './PensTool';
import { ToolsCabinet } from './ToolsCabinet';

/** All tools of the board. Which of them somebody gets is decided by the board store. */
export const boardToolTable: Tool[] = [
  { value: 'selection', label: 'scaffold.selector', icon: 'select' },
  { value: 'pen', label: 'scaffold.pencil', icon: 'pen', component: PensTool },
  { value: 'text', label: 'scaffold.text', icon: 'text' },
  { value: 'eraser', label: 'scaffold.eraser', icon: 'eraser' },
  { value: 'color', label: 'scaffold.color', icon: 'circle', component: ColorsTool },
  { value: 'blank-page', label: 'scaffold.blank_page', icon: 'blank-page' },
  { value: 'hand', label: 'scaffold.move', icon: 'hand' },
  { value: 'cloud', label: 'scaffold.cloud_storage', icon: 'cloud' },
  { value: 'tools', label: 'scaffold.tools', icon: 'tools', component: ToolsCabinet },
  { value: 'register', label: 'scaffold.user_list', icon: 'register' },
  { value: 'student_list', label: 'scaffold.student_list', icon: 'register' },
];
