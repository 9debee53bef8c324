/*
 * Draws the form in which creators change how buyers see them. ProfileView puts it on a page of
 * the store with a way back, and shows MineState instead while `mine` is empty. ProfileForm keeps
 * no state of its own: its texts come from profileTexts, each change goes to typeProfile, and
 * saveProfile reads the same signals, so what is typed outlasts the component.
 */
import type { ComponentChildren } from 'preact';
import type { LinkSite } from '../../../../../rules/editor/store-records.ts';
import { Button, chooseFile, TextField } from '../../../ui/index.ts';
import { BackButton, CreatorIcon, ErrorBox, LINK_SITES } from '../parts.tsx';
import { MineState } from '../seller/mine-state.tsx';
import { mine } from '../store-list.ts';
import {
  chooseLogo,
  isSaving,
  newLogo,
  openedFrom,
  problem,
  profileTexts,
  saveProfile,
  typeProfile,
} from './profile.ts';

export function ProfileView() {
  // The origin can also be 'partner', which gets the way back to the list like 'list' itself.
  return (
    <>
      {openedFrom.value === 'sell' ? (
        <BackButton to="sell">作品を出すにもどる</BackButton>
      ) : (
        <BackButton to="list">ストアにもどる</BackButton>
      )}
      {mine.value ? (
        <section class="panel store-form">
          <h1>プロフィール</h1>
          <ProfileForm />
        </section>
      ) : (
        <MineState />
      )}
    </>
  );
}

interface ProfileFormProps {
  /** What its main button says. */
  save?: string;
  /** More buttons beside it. */
  children?: ComponentChildren;
}

export function ProfileForm({ save = '保存', children }: ProfileFormProps) {
  // What is saved, overlaid with what was typed since. Reading it here subscribes the form to
  // both, so it is drawn again after a change to either.
  const texts = profileTexts();
  // This name is the saved one, so the letter in the icon doesn't follow the typing and changes
  // only with `mine`. Without a shop it is empty, and CreatorIcon falls back to '？'.
  const { logo = null, name = '' } = mine.value?.shop ?? {};
  return (
    <>
      <div class="field">
        <span class="field-label">アイコン</span>
        <div class="store-me">
          <CreatorIcon logo={logo} preview={newLogo.value?.preview} name={name} />
          <Button
            dense
            icon="photo"
            onPress={async () => chooseLogo(await chooseFile('image/png,image/jpeg,image/webp'))}
          >
            画像を選ぶ
          </Button>
        </div>
      </div>
      <TextField
        label="作る人の名前（屋号・会社名でも）"
        maxLength={40}
        value={texts.name}
        onChange={(text) => typeProfile('name', text)}
      />
      <TextField
        label="ひとこと"
        maxLength={60}
        placeholder="例：花火とおみくじのオーバーレイを作っています"
        value={texts.bio}
        onChange={(text) => typeProfile('bio', text)}
      />
      <div class="field">
        <span class="field-label">リンク</span>
        {(Object.keys(LINK_SITES) as LinkSite[]).map((site) => (
          <TextField
            key={site}
            bare
            label={LINK_SITES[site].label}
            placeholder={`${LINK_SITES[site].label} の URL（https://…）`}
            value={texts[site]}
            onChange={(text) => typeProfile(site, text)}
          />
        ))}
      </div>
      <TextField
        label="インボイスの登録番号（あれば）"
        placeholder="T1234567890123"
        value={texts.invoiceNo}
        onChange={(text) => typeProfile('invoiceNo', text)}
      />
      <div class="store-buttons">
        <Button kind="main" busy={isSaving.value} onPress={saveProfile}>
          {save}
        </Button>
        {children}
      </div>
      <ErrorBox text={problem.value} />
    </>
  );
}
