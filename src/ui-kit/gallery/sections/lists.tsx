import { useState } from 'react';
import {
  CheckBox,
  Col,
  formatFileSize,
  IconBox,
  Row,
  Table,
  TableHeader,
  TabPane,
  Tabs,
  transI18n,
} from '../..';
import { Item } from '../Item';

const FILES = [
  ['ppt', 'Fractions in everyday life', 24_600_000],
  ['pdf', 'Homework sheet 7', 1_540_000],
  ['word', 'Reading list for the summer holidays, with notes for parents', 84_000],
  ['excel', 'Marks', 84_000],
  ['audio', 'Times table song', 4_200_000],
  ['video', 'Cutting a cake into eighths', 96_100_000],
  ['image', 'Number line', 312_000],
] as const;

function Files() {
  return (
    <Table style={{ height: 260 }}>
      <TableHeader gap={10} style={{ paddingInline: 16 }}>
        <Col style={{ flex: 'none' }}>
          <CheckBox aria-label="all" indeterminate />
        </Col>
        <Col width={20}>{transI18n('cloud.fileName')}</Col>
        <Col width={9}>{transI18n('cloud.size')}</Col>
      </TableHeader>
      {FILES.map(([type, name, size]) => (
        <Row key={name} border={1} height={10} gap={10} style={{ paddingInline: 16 }}>
          <Col style={{ flex: 'none' }}>
            <CheckBox aria-label={name} />
          </Col>
          <Col width={20}>
            <IconBox iconType={type} />
            <span title={name}>{name}</span>
          </Col>
          <Col width={9}>{formatFileSize(size)}</Col>
        </Row>
      ))}
    </Table>
  );
}

function Courseware({ count = 2, width = 600 }) {
  const [active, setActive] = useState('1');
  const names = ['Fractions in everyday life', 'Homework sheet 7'];
  return (
    <div style={{ width, marginBottom: 16 }}>
      <Tabs type="editable-card" activeKey={active} onChange={setActive} onEdit={console.log}>
        <TabPane key="0" tab={transI18n('tool.board_name')} closable={false} />
        {Array.from({ length: count }, (_, index) => (
          <TabPane key={String(index + 1)} tab={names[index % 2]} />
        ))}
      </Tabs>
    </div>
  );
}

export default function Lists() {
  return (
    <section className="gallery">
      <Item title="Tabs and a table" style={{ width: 660 }}>
        <Tabs>
          <TabPane key="1" tab={transI18n('cloud.publicResources')}>
            <Files />
          </TabPane>
          <TabPane key="2" tab={transI18n('cloud.personalResources')} />
          <TabPane key="3" tab={transI18n('cloud.downloadResources')} />
        </Tabs>
      </Item>
      <Item title="Courseware tabs, and more than fit">
        <Courseware />
        <Courseware count={9} width={500} />
      </Item>
    </section>
  );
}
