import { observer } from 'mobx-react-lite';
import { useBoardContext, useGlobalContext } from '../../../stores';
import { Icon, TabPane, Tabs, transI18n } from '../../../ui-kit';
import { CloseCoursewareDialog } from '../../dialogs/CloseCoursewareDialog';

const BoardTab = () => (
  <span className="courseware-board">
    <Icon type="whiteboard" size={16} />
    {transI18n('tool.board_name')}
  </span>
);

/** The board itself, and each opened courseware. */
export const CoursewareTabs = observer(function CoursewareTabs() {
  const { resourcesList, activeSceneName, changeSceneItem } = useBoardContext();
  const { addDialog } = useGlobalContext();
  return (
    <Tabs
      type="editable-card"
      className="courseware-tabs"
      activeKey={activeSceneName}
      onChange={changeSceneItem}
      onEdit={(resourceUuid) => addDialog(CloseCoursewareDialog, { resourceUuid })}
    >
      {resourcesList.map(({ resourceUuid, file }, index) => (
        <TabPane key={resourceUuid} closable={index > 0} tab={index ? file.name : <BoardTab />} />
      ))}
    </Tabs>
  );
});
