import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import type { Flag } from '../../../rules/records.ts';
import { askToDo, sendCommand } from '../../editor/frame/server-events.ts';
import { AddNamed, appAlert, appConfirm, DragList, EditNamed, NamedRow, Window } from '../../editor/ui/index.ts';
import { sendToSave } from '../page/send.ts';

type Category = Pick<Flag, 'id' | 'name' | 'color'>;

interface CategoryWindowProps<Item extends Category> {
  title: string;
  items: readonly Item[];
  /** What is said of an item beside its name, such as how many gifts are in it. */
  noteOf?(item: Item): string;
  words: CategoryWords;
  /** The server's names for what is done with them. */
  commands: Readonly<Record<'create' | 'update' | 'remove' | 'reorder', string>>;
  /** Fields that a new item is sent with, such as its set. */
  owner?: object;
  onClose(): unknown;
  children?: ComponentChildren;
}

interface CategoryWords {
  /** Shown while the list is empty. */
  none: string;
  /** What the name is called, and an example. */
  name: string;
  example: string;
  add: string;
  /** What becomes of the rules when one is deleted. */
  afterwards: string;
}

/** Where the streamer makes, changes and orders named things with a colour. */
export function CategoryWindow<Item extends Category>(props: CategoryWindowProps<Item>) {
  const { title, items, noteOf, words, commands, owner, onClose, children } = props;
  const [edited, setEdited] = useState<number | null>(null);

  const remove = async ({ id, name }: Item) => {
    const question = `「${name}」を削除しますか？\n${words.afterwards}`;
    if (await appConfirm(question, { okLabel: '削除する', danger: true })) sendCommand(commands.remove, { id });
  };
  /** What is to be sent, or null without a name. */
  const named = async ({ name, color }: Omit<Category, 'id'>) => {
    const trimmed = name.trim();
    if (!trimmed) await appAlert(`${words.name}を入力してください`);
    return trimmed ? { name: trimmed, color } : null;
  };

  return (
    <Window title={title} onClose={onClose}>
      {items.length === 0 && <p>{words.none}</p>}
      <DragList
        tight
        items={items}
        keyOf={({ id }) => id}
        onMove={(all) => sendCommand(commands.reorder, { orderedIds: all.map(({ id }) => id) })}
      >
        {(item, order) =>
          item.id === edited ? (
            <EditNamed
              label={words.name}
              name={item.name}
              color={item.color}
              onSave={async (typed) => {
                const fields = await named(typed);
                return fields !== null && sendToSave(commands.update, { id: item.id, ...fields });
              }}
              onEnd={() => setEdited(null)}
            />
          ) : (
            <NamedRow
              order={order}
              name={item.name}
              color={item.color}
              note={noteOf?.(item) ?? ''}
              onEdit={() => setEdited(item.id)}
              onDelete={() => remove(item)}
            />
          )
        }
      </DragList>
      <AddNamed
        title={words.add}
        label={words.name}
        placeholder={words.example}
        onAdd={async (typed) => {
          const fields = await named(typed);
          return fields !== null && (await askToDo(commands.create, { ...owner, ...fields })) !== null;
        }}
      />
      {children}
    </Window>
  );
}
