/*
 * Puts the chosen textures into the materials of the model's root mesh and remembers what each
 * channel held, so that Restore can undo it after Apply.
 */
#include "renderanim/model/TextureSelectorOverride.h"

#include "renderanim/Material.h"

namespace ra
{
bool TextureSelectorOverride::Apply()
{
    mHasNewValues = false;
    const Mesh* root = mInstance.GetModel().GetRootMesh();
    for (size_t slot = 0; root && slot < mTextures.size(); ++slot)
    {
        for (uint32_t i = 0; mTextures[slot] && i < root->GetMaterialCount(); ++i)
        {
            Saved saved{root->GetMaterial(i), 0};
            // A material without the channel is left alone, and so is one whose present texture
            // cannot be read, since Restore would have nothing to put back.
            if (saved.material &&
                saved.material->FindTextureChannel(KeyOf(SlotChannels[slot]), saved.channel) &&
                saved.material->GetChannelTexture(saved.channel, saved.texture))
            {
                saved.material->SetChannelTexture(saved.channel, mTextures[slot]);
                mSaved.push_back(std::move(saved));
            }
        }
    }
    return true; // also for a slot that has just been given back
}

void TextureSelectorOverride::Restore()
{
    for (const Saved& saved : mSaved)
    {
        saved.material->SetChannelTexture(saved.channel, saved.texture);
    }
    mSaved.clear();
}
}
