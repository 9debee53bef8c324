import type { WebFlag } from '../../../../rules/editor/rules.ts';
import { Icon, Menu } from '../../ui/index.ts';

interface FlagMenuProps {
  /** Null: it has none. */
  flag: WebFlag | null;
  flags: readonly WebFlag[];
  onChoose(id: number | null): unknown;
  /** To the window in which flags are made. */
  onManage(): unknown;
}

/** A rule's flag, which can be pressed to choose another. */
export function FlagMenu({ flag, flags, onChoose, onManage }: FlagMenuProps) {
  return (
    <Menu
      look="tag"
      title="フラグ（分類）"
      button={
        flag ? (
          <>
            <Dot {...flag} />
            <span data-no-i18n>{flag.name}</span>
          </>
        ) : (
          <>
            <Icon name="flag" />
            <span>未分類</span>
          </>
        )
      }
      items={[
        { label: '未分類', picture: <Dot />, chosen: !flag, onPress: () => onChoose(null) },
        ...flags.map((one) => ({
          label: one.name,
          isName: true,
          picture: <Dot {...one} />,
          chosen: one.id === flag?.id,
          onPress: () => onChoose(one.id),
        })),
        { label: 'フラグ管理', icon: 'flag', apart: true, onPress: onManage },
      ]}
    />
  );
}

/** Without a colour it is an empty place. */
function Dot({ color }: Partial<WebFlag>) {
  return <span class={`colour-dot ${color ? '' : 'flag-none'}`} style={{ background: color }} />;
}
